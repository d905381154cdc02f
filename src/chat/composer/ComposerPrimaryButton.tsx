import { useTranslation } from 'react-i18next';
import { type PressableStateCallbackType, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useSettled } from '@/ui/time/useSettled';
import { shouldShowChatStopButton } from './composerButtonRules';

interface SendProps {
  /** Whether a message is under way. If `canSend` is true as well, the button can still be pressed. */
  isSending: boolean;
  canSend: boolean;
  /** Why the message can't be sent. The button can still be pressed, to solve the problem. */
  sendDisabledReason?: string;
  onSend(): void;
}

export interface ComposerPrimaryButtonProps extends SendProps {
  /** Whether the agent is working. */
  isTyping: boolean;
  isStopping: boolean;
  canStop?: boolean;
  onAbort(): void;
}

/** The button is "stop" while the agent works and there is nothing to send, and otherwise "send". */
export function ComposerPrimaryButton(props: ComposerPrimaryButtonProps) {
  const { isStopping } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const filled = useFilled();
  const stops = shouldShowChatStopButton(props);
  // "Stop" can be pressed only after a moment. Otherwise a double tap on "send" would stop the run that it
  // has started, and one on "stop" also the next message of the queue.
  const isSettled = useSettled(stops && !isStopping);

  // "Send" and "stop" are two elements, so that a press can't begin on one and end on the other.
  if (!stops) return <ComposerSendButton {...props} testID="chat-send" />;
  return (
    <AccessibleButton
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

export function ComposerSendButton(props: SendProps & { testID: string }) {
  const { canSend, isSending } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const filled = useFilled();
  const reason = canSend ? undefined : props.sendDisabledReason;
  return (
    <AccessibleButton
      accessibilityLabel={reason || t('send')}
      accessibilityHint={reason ? t('relay_status_action_hint') : undefined}
      busy={isSending && !canSend}
      disabled={!canSend && !reason}
      onPress={() => props.onSend()}
      style={canSend || isSending ? filled : styles.button}
      testID={props.testID}
    >
      {isSending ? (
        spinner
      ) : (
        <Icon name="paper-plane" size={18} tone={canSend ? 'onColor' : 'tertiary'} />
      )}
    </AccessibleButton>
  );
}

const spinner = <Spinner aria-hidden tone="onColor" />;

function useFilled() {
  const styles = useStyles();
  return ({ pressed }: PressableStateCallbackType) => [
    styles.button,
    pressed ? styles.pressed : styles.filled,
  ];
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
  filled: { backgroundColor: fixedColors.action },
  pressed: { backgroundColor: fixedColors.pressedAction },
  square: { width: 13, height: 13, borderRadius: 3, backgroundColor: fixedColors.onColor },
}));
