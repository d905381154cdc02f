import { useTranslation } from 'react-i18next';
import { type PressableStateCallbackType, View } from 'react-native';
import { shouldShowChatStopButton } from '@/sync/outbound/chatSendRules';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { fixedColors } from '@/ui/fixedColors';
import { Icon } from '@/ui/Icon';
import { Spinner } from '@/ui/Spinner';
import { themedStyles } from '@/ui/themedStyles';
import { useSettled } from '@/ui/useSettled';

export interface ComposerPrimaryButtonProps {
  /** The agent is working. */
  isTyping: boolean;
  isSending: boolean;
  isStopping: boolean;
  canStop?: boolean;
  canSend: boolean;
  /** With a reason the button stays pressable, so that a press can put things right. */
  sendDisabledReason?: string;
  onSend(): void;
  onAbort(): void;
}

/** Stop while the agent works and there is nothing to send; send otherwise. */
export function ComposerPrimaryButton(props: ComposerPrimaryButtonProps) {
  const { canSend, isSending, isStopping } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const filled = ({ pressed }: PressableStateCallbackType) => [
    styles.button,
    pressed ? styles.pressed : styles.filled,
  ];
  const spinner = <Spinner aria-hidden tone="onColor" />;
  const stops = shouldShowChatStopButton(props);
  // A double tap on send must not end the run that it began, nor one on stop the next of the queue.
  const isSettled = useSettled(stops && !isStopping);

  // The keys keep a press that began on one of the two from ending on the other.
  if (stops) {
    return (
      <AccessibleButton
        key="stop"
        accessibilityLabel={t('stop')}
        busy={isStopping}
        disabled={!isSettled}
        onPress={() => props.onAbort()}
        style={filled}
        testID="chat-stop"
      >
        {isStopping ? spinner : <View style={styles.square} />}
      </AccessibleButton>
    );
  }
  const reason = canSend ? undefined : props.sendDisabledReason;
  return (
    <AccessibleButton
      key="send"
      accessibilityLabel={reason || t('send')}
      accessibilityHint={reason ? t('relay_status_action_hint') : undefined}
      busy={isSending}
      disabled={!canSend && !reason}
      onPress={() => props.onSend()}
      style={canSend || isSending ? filled : styles.button}
      testID="chat-send"
    >
      {isSending ? (
        spinner
      ) : (
        <Icon name="paper-plane" size={18} tone={canSend ? 'onColor' : 'tertiary'} />
      )}
    </AccessibleButton>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: colors.surfaceHover,
  },
  filled: { backgroundColor: colors.brand },
  pressed: { backgroundColor: colors.brandDark },
  square: { width: 13, height: 13, borderRadius: 3, backgroundColor: fixedColors.onColor },
}));
