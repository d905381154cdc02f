import { useTranslation } from 'react-i18next';
import type { ComposerPrimaryButtonProps } from '@/chat/composer/ComposerPrimaryButton';
import { shouldShowChatStopButton } from '@/chat/composer/composerButtonRules';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { relayFeedback } from '@/sync/relay/status/relayFeedback';
import { useSettled } from '@/ui/time/useSettled';
import { useModelState } from '@/ui/useModel';
import { isReconnectButton, sendLabel } from './composerReasons';

/** Sends the message. If there is nothing to send, the button stops a working agent, or reconnects. */
export function DesktopComposerPrimaryButton(
  props: ComposerPrimaryButtonProps & { hasFailedUpload: boolean },
) {
  const { canSend, isSending, isStopping } = props;
  const { t } = useTranslation();
  const { feedback } = useModelState(relayFeedback);
  const isStopButton = shouldShowChatStopButton(props);
  // The stop button is disabled at first, so that a double click on "send" does not stop the agent.
  const isSettled = useSettled(isStopButton && !isStopping);
  if (isStopButton) {
    return (
      <DesktopComposerIconButton
        key="stop"
        icon="square"
        variant="primary"
        busy={isStopping}
        disabled={!isSettled}
        accessibilityLabel={t('stop')}
        onPress={() => props.onAbort()}
        testID="chat-stop"
      />
    );
  }
  if (!isSending && isReconnectButton(canSend, feedback)) {
    return (
      <DesktopComposerIconButton
        key="reconnect"
        icon="refresh"
        variant="neutral"
        accessibilityLabel={t('relay_disconnected_retry')}
        accessibilityHint={t('relay_status_action_hint')}
        onPress={() => accountRuntime.reconnect('manual').catch(() => {})}
        testID="chat-composer-reconnect"
      />
    );
  }
  // The next message can be sent while the last one still waits for dictated words.
  const isBusy = isSending && !canSend;
  return (
    <DesktopComposerIconButton
      key="send"
      icon="paper-plane"
      variant={canSend || isSending ? 'primary' : 'neutral'}
      busy={isBusy}
      spins={isSending}
      disabled={!canSend}
      accessibilityLabel={t(isBusy ? 'desktop_composer_sending' : sendLabel(props))}
      onPress={() => props.onSend()}
      testID="chat-send"
    />
  );
}
