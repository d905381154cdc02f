import { type RefObject, useCallback, useEffect } from 'react';
import { Keyboard, type TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import { useModelState } from '@/ui/useModel';
import { describeDictationError } from '@/voice/dictation/describeDictationError';
import { isVoiceComposerInputReadOnly } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { returnToInput } from './returnToInput';
import { showEndOfText } from './showEndOfText';

/**
 * Hides the phone's keyboard while a dictation listens, and when a sent message begins to wait for its last words or files.
 * A touch on the input ends the dictation.
 */
export function useDictatedInput(voice: VoiceDraft, input: RefObject<TextInput | null>) {
  const { phase, transcript, error, isSending } = useModelState(voice);
  const isReadOnly = isVoiceComposerInputReadOnly(phase);
  const leaveInput = useCallback(() => {
    input.current?.blur();
    Keyboard.dismiss();
  }, [input]);
  // A phone may correct the last word when the keyboard closes or the person types on. While a message waits, this would
  // look as if the person had changed the message, which is then not sent.
  const closesKeyboard = isReadOnly || (isSending && runtimePlatform !== 'web');
  useEffect(() => {
    if (closesKeyboard) leaveInput();
  }, [closesKeyboard, leaveInput]);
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
