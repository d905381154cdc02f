import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

export type CopyStatus = 'idle' | 'copied' | 'failed';

/** Writes the text to the clipboard. Rejects if that fails. */
type Write = (text: string) => Promise<void>;

export const copySetupText = (text: string, write: Write): Promise<'copied' | 'failed'> =>
  write(text).then(
    () => 'copied',
    () => 'failed',
  );

/**
 * Copies a text and reports the result in its state. "failed" stays until the next try. "copied" goes back
 * to "idle" after `copiedForMs`, if that is given.
 */
export function createCopyFeedback(text: string, write: Write, copiedForMs?: number) {
  const store = createStore<CopyStatus>()(() => 'idle');
  let isCopying = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  return {
    ...readable(store),

    stop: () => clearTimeout(timer),

    async copy(): Promise<void> {
      if (isCopying) return;
      isCopying = true;
      clearTimeout(timer);
      const status = await copySetupText(text, write);
      isCopying = false;
      store.setState(status);
      if (status === 'copied' && copiedForMs) {
        timer = setTimeout(() => store.setState('idle'), copiedForMs);
      }
    },
  };
}
