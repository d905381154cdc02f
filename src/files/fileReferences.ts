import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

const FEEDBACK_MS = 900;

/**
 * Inserts references to files into a chat. The state is the path of the last one for a moment, in which a second
 * press on the same file inserts nothing. Otherwise a double click would insert the reference twice.
 */
export function createFileReferences(insert: (path: string) => void) {
  const store = createStore<string | null>()(() => null);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function endFeedback(): void {
    clearTimeout(timer);
    store.setState(null);
  }

  return {
    ...readable(store),
    insert(path: string): void {
      if (store.getState() === path) return;
      clearTimeout(timer);
      timer = setTimeout(endFeedback, FEEDBACK_MS);
      store.setState(path);
      insert(path);
    },
    stop: endFeedback,
  };
}
