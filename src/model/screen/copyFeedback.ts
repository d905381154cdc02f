import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

export type CopyStatus = 'idle' | 'copied' | 'failed';

/** Fails when the clipboard does not take the text. */
type Write = (text: string) => Promise<void>;

export const copySetupText = (text: string, write: Write): Promise<'copied' | 'failed'> =>
  write(text).then(
    () => 'copied',
    () => 'failed',
  );

/**
 * Copies one text and tells whether that has worked. "failed" stays until the next try, "copied" for
 * `copiedForMs`.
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
