import { type RefObject, useCallback, useEffect } from 'react';
import { Keyboard, type TextInput } from 'react-native';
import { whenever } from '@/model/screen/whenever';
import { runtimePlatform } from '@/platform/os';
import { useModelState } from '@/ui/useModel';
import { describeDictationError } from '@/voice/dictation/describeDictationError';
import { isVoiceComposerInputReadOnly } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { returnToInput } from './returnToInput';
import { showEndOfText } from './showEndOfText';

/**
 * Hides the phone's keyboard while a dictation listens, and whenever a sent message begins to wait for its last words or
 * files. A touch on the input ends the dictation.
 */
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
  // A phone may correct the last word when the keyboard closes or the person types on. While a message waits, this would
  // look as if the person had changed the message, which is then not sent. So each press on "send" closes the keyboard.
  // This needs `whenever`: the second press ends one wait and begins the next at once, and React would see no change.
  useEffect(
    () =>
      whenever(
        [voice],
        () => [voice.getState().isSending],
        ([isWaiting]) => isWaiting && runtimePlatform !== 'web' && leaveInput(),
      ),
    [voice, leaveInput],
  );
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
