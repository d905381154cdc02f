import { useTranslation } from 'react-i18next';
import type { ComposerPrimaryButtonProps } from '@/chat/composer/ComposerPrimaryButton';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { shouldShowChatStopButton } from '@/sync/outbound/chatSendRules';
import { useSettled } from '@/ui/time/useSettled';
import { sendLabel } from './composerReasons';

/** Stop while the agent works and there is nothing to send; send otherwise. */
export function DesktopComposerPrimaryButton(
  props: ComposerPrimaryButtonProps & { hasFailedUpload: boolean },
) {
  const { canSend, isSending, isStopping } = props;
  const { t } = useTranslation();
  const stops = shouldShowChatStopButton(props);
  // A double click on send must not end the run that it began.
  const isSettled = useSettled(stops && !isStopping);
  if (stops) {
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
  return (
    <DesktopComposerIconButton
      key="send"
      icon="paper-plane"
      variant={canSend || isSending ? 'primary' : 'neutral'}
      busy={isSending}
      disabled={!canSend}
      accessibilityLabel={t(isSending ? 'desktop_composer_sending' : sendLabel(props))}
      onPress={() => props.onSend()}
      testID="chat-send"
    />
  );
}
