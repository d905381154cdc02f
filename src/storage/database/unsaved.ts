import { createStore } from 'zustand/vanilla';
import { backoff } from '@/model/async/backoff';
import { singleFlight } from '@/model/async/singleFlight';
import { subscribeAppActivity } from '@/platform/appState';
import { isDiskFailure } from '@/platform/database/failures';

interface Unsaved {
  /** Tries again to write the changes. */
  save: () => Promise<unknown>;
  isDiskTrouble: boolean;
}

const RETRY = { baseMs: 500, maxMs: 30_000 };

/** `cannotSave`: whether some changes are only in memory because the disk is full or fails. */
export const savingTrouble = createStore<{ cannotSave: boolean }>()(() => ({ cannotSave: false }));

const waiting = new Map<string, Unsaved>();
let failures = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let unsubscribe: (() => void) | undefined;

/**
 * Call this when saving has failed. Repeats `save` after growing pauses, and whenever the app comes to the
 * front, until `save` succeeds or `noteSaved` is called. `what` identifies the thing to be saved.
 */
export function noteUnsaved(what: string, error: unknown, save: () => Promise<unknown>): void {
  waiting.set(what, { save, isDiskTrouble: isDiskFailure(error) });
  unsubscribe ??= subscribeAppActivity((activity) => activity === 'active' && void saveAll());
  timer ??= setTimeout(saveAll, backoff(failures, RETRY));
  showWhetherSaved();
}

export function noteSaved(what: string): void {
  if (!waiting.delete(what)) return;
  if (waiting.size === 0) {
    clearTimeout(timer);
    unsubscribe?.();
    timer = unsubscribe = undefined;
    failures = 0;
  }
  showWhetherSaved();
}

function showWhetherSaved(): void {
  const cannotSave = [...waiting.values()].some(({ isDiskTrouble }) => isDiskTrouble);
  if (cannotSave !== savingTrouble.getState().cannotSave) savingTrouble.setState({ cannotSave });
}

const saveAll = singleFlight(async (): Promise<void> => {
  clearTimeout(timer);
  timer = undefined;
  failures += 1;
  for (const [what, unsaved] of waiting) {
    await unsaved.save().then(
      // If a newer failure was noted during `save`, its entry has replaced this one and stays.
      () => waiting.get(what) === unsaved && noteSaved(what),
      (error) => {
        unsaved.isDiskTrouble = isDiskFailure(error);
      },
    );
  }
  showWhetherSaved();
  if (waiting.size > 0) timer ??= setTimeout(saveAll, backoff(failures, RETRY));
});
