import { type RefObject, useEffect, useState } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';

/**
 * Returns a function that waits until no input method is composing a word in the field. If the app
 * changed the text in the middle of a word, half of the word would be left behind.
 */
export function useInputMethod(input: RefObject<TextInput | null>): () => Promise<void> {
  const [work] = useState(() => ({ isComposing: false, waiting: [] as (() => void)[] }));
  useEffect(() => {
    if (runtimePlatform !== 'web') return;
    const field = input.current as unknown as HTMLElement | null;
    const begin = () => {
      work.isComposing = true;
    };
    const end = () => {
      work.isComposing = false;
      for (const goOn of work.waiting.splice(0)) goOn();
    };
    field?.addEventListener('compositionstart', begin);
    field?.addEventListener('compositionend', end);
    return () => {
      field?.removeEventListener('compositionstart', begin);
      field?.removeEventListener('compositionend', end);
      end();
    };
  }, [input, work]);
  const [waitForWord] = useState(
    () => () =>
      new Promise<void>((goOn) => {
        if (work.isComposing) work.waiting.push(goOn);
        else goOn();
      }),
  );
  return waitForWord;
}
