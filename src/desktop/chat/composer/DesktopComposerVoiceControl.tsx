import { useTranslation } from 'react-i18next';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import type { VoicePhase } from '@/voice/dictation/voiceDraftState';

export interface DesktopComposerVoiceControlProps {
  phase: VoicePhase;
  /** While refining too: a new recording then takes the refinement's place. */
  onStart(): void;
  onStop(): void;
  /** A recording can always be stopped. */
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
