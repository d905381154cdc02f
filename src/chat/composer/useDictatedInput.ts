import { type RefObject, useCallback, useEffect } from 'react';
import { Keyboard, type TextInput } from 'react-native';
import { useModelState } from '@/ui/useModel';
import { isVoiceComposerInputReadOnly } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft, VoiceDraftState } from '@/voice/dictation/voiceDraftState';

const phaseOf = ({ phase }: VoiceDraftState) => phase;

/** While a dictation listens, the input has no keyboard, and a touch on it ends the dictation. */
export function useDictatedInput(voice: VoiceDraft, input: RefObject<TextInput | null>) {
  const phase = useModelState(voice, phaseOf);
  const isReadOnly = isVoiceComposerInputReadOnly(phase);
  const leaveInput = useCallback(() => {
    input.current?.blur();
    Keyboard.dismiss();
  }, [input]);
  useEffect(() => {
    if (isReadOnly) leaveInput();
  }, [isReadOnly, leaveInput]);

  return {
    isReadOnly,
    onFocus: () => void voice.stopRecording({ skipRefine: true }),
    /** For `ComposerVoiceControl`. */
    control: {
      phase,
      meter: voice.meter,
      onStart(): void {
        leaveInput();
        void voice.startRecording();
      },
      onStop: () => void voice.stopRecording(),
    },
  };
}
