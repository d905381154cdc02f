import { type RefObject, useCallback, useEffect } from 'react';
import { Keyboard, type TextInput } from 'react-native';
import { useModelState } from '@/ui/useModel';
import { isVoiceComposerInputReadOnly } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { showEndOfText } from './showEndOfText';
import { writeOn } from './writeOn';

/** While a dictation listens, the input has no keyboard, and a touch on it ends the dictation. */
export function useDictatedInput(voice: VoiceDraft, input: RefObject<TextInput | null>) {
  const { phase, transcript } = useModelState(voice);
  const isReadOnly = isVoiceComposerInputReadOnly(phase);
  const leaveInput = useCallback(() => {
    input.current?.blur();
    Keyboard.dismiss();
  }, [input]);
  useEffect(() => {
    if (isReadOnly) leaveInput();
  }, [isReadOnly, leaveInput]);
  useEffect(() => {
    if (transcript) showEndOfText(input);
  }, [transcript, input]);

  return {
    isReadOnly,
    onFocus: () => void voice.stopRecording({ skipRefine: true }),
    /** For the buttons beside the input that have nothing to do with the dictation. */
    thenWrite: (action: () => unknown) => () => {
      void action();
      if (!isReadOnly) writeOn(input);
    },
    /** The props of `ComposerVoiceControl`. */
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
