import { createStore } from 'zustand/vanilla';
import { backoff } from '@/model/async/backoff';
import { singleFlight } from '@/model/async/singleFlight';
import { subscribeAppActivity } from '@/platform/appState';

const RETRY = { baseMs: 2000, maxMs: 30_000 };

/** Whether this device cannot save: something that only its memory has waits for the disk. */
export const savingTrouble = createStore<{ cannotSave: boolean }>()(() => ({ cannotSave: false }));

/** What waits, each with the way to write it. */
const waiting = new Map<string, () => Promise<unknown>>();
let failures = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let unsubscribe: (() => void) | undefined;

/** `save` is tried now and then, and whenever the app comes to the front, until it succeeds. */
export function noteUnsaved(what: string, save: () => Promise<unknown>): void {
  waiting.set(what, save);
  savingTrouble.setState({ cannotSave: true });
  unsubscribe ??= subscribeAppActivity((activity) => activity === 'active' && void saveAll());
  timer ??= setTimeout(saveAll, backoff(failures, RETRY));
}

export function noteSaved(what: string): void {
  if (!waiting.delete(what) || waiting.size > 0) return;
  clearTimeout(timer);
  unsubscribe?.();
  timer = unsubscribe = undefined;
  failures = 0;
  savingTrouble.setState({ cannotSave: false });
}

const saveAll = singleFlight(async (): Promise<void> => {
  clearTimeout(timer);
  timer = undefined;
  failures += 1;
  for (const [what, save] of waiting) {
    await save().then(
      () => waiting.get(what) === save && noteSaved(what),
      () => {},
    );
  }
  if (waiting.size > 0) timer ??= setTimeout(saveAll, backoff(failures, RETRY));
});
