import { type RefObject, useCallback, useEffect } from 'react';
import { Keyboard, type TextInput } from 'react-native';
import { useModelState } from '@/ui/useModel';
import { describeDictationError } from '@/voice/dictation/describeDictationError';
import { isVoiceComposerInputReadOnly } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { returnToInput } from './returnToInput';
import { showEndOfText } from './showEndOfText';

/** Hides the phone's keyboard while a dictation listens. A touch on the input ends the dictation. */
export function useDictatedInput(voice: VoiceDraft, input: RefObject<TextInput | null>) {
  const { phase, transcript, error, isSending } = useModelState(voice);
  const isReadOnly = isVoiceComposerInputReadOnly(phase);
  const leaveInput = useCallback(() => {
    input.current?.blur();
    Keyboard.dismiss();
  }, [input]);
  useEffect(() => {
    if (isReadOnly) leaveInput();
  }, [isReadOnly, leaveInput]);
  useEffect(() => {
    // Somebody who is typing stays where they are.
    if (transcript && !input.current?.isFocused()) showEndOfText(input);
  }, [transcript, input]);

  return {
    isReadOnly,
    isSending,
    /** Why no words are recognised; empty if nothing is wrong. */
    trouble: describeDictationError(error),
    onFocus: () => void voice.stopRecording({ skipRefine: true }),
    /** Wraps the "send" action, which also ends a dictation. The cursor then returns to the text. */
    thenReturn: (action: () => unknown) => () => {
      void action();
      returnToInput(input);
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
