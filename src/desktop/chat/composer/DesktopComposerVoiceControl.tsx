import { useTranslation } from 'react-i18next';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { keepsFocus } from '@/chat/composer/field/useConversationKeys';
import type { VoicePhase } from '@/voice/dictation/voiceDraftState';

interface DesktopComposerVoiceControlProps {
  phase: VoicePhase;
  /** Also called while the last words are still on their way. The new recording follows them. */
  onStart(): void;
  onStop(): void;
  /** Whether no recording can begin. A running recording can still be stopped. */
  disabled?: boolean;
  disabledReason?: string;
}

/** The dictation button of the desktop's composers. */
export function DesktopComposerVoiceControl(props: DesktopComposerVoiceControlProps) {
  const { phase, disabled = false, disabledReason } = props;
  const { t } = useTranslation();
  if (phase === 'listening') {
    return (
      <DesktopComposerIconButton
        {...keepsFocus}
        icon="square"
        variant="primary"
        accessibilityLabel={t('stop')}
        onPress={() => props.onStop()}
        testID="voice-listening-indicator"
      />
    );
  }
  const isRefining = phase === 'refining';
  const label = t(isRefining ? 'voice_optimizing_continue' : 'voice_input');
  return (
    <DesktopComposerIconButton
      {...keepsFocus}
      icon={isRefining ? 'pulse-outline' : 'mic-outline'}
      variant="neutral"
      selected={isRefining}
      disabled={disabled}
      accessibilityLabel={disabled ? disabledReason || t('voice_input') : label}
      onPress={() => props.onStart()}
      testID={isRefining ? 'voice-refining-indicator' : 'voice-btn'}
    />
  );
}
