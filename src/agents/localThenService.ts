import { currentOnly } from '@/model/async/currentOnly';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface Source<Value> {
  /** The screen is open and its account signed in. */
  isCurrent(): boolean;
  readLocal(): Promise<Value | null>;
  ask(): Promise<Value>;
  show(value: Value): void;
  /** Stores the service's answer as the local copy. */
  keep(value: Value): Promise<void>;
  /** Called when the newest request has failed. If there is a local copy, it was shown before. */
  fail(error: unknown): unknown;
}

/** The service's answer is valid even if it could not be stored here, so only log the error. */
export const logLocalFailure = (error: unknown): void =>
  console.warn('[agents] the local copy failed', error);

/**
 * Shows the local copy at once, then the service's answer. Later local reads are then ignored. Only
 * the newest request counts, except that the first answer is always shown, even if it is outdated.
 */
export function localThenService<Value>(source: Source<Value>) {
  const requests = currentOnly();
  let isAsking = false;
  let hasAnswer = false;
  let localRead: Promise<void> | undefined;

  async function load(): Promise<void> {
    if (!source.isCurrent()) return;
    const isNewest = requests.begin();
    isAsking = true;
    let value: Value;
    try {
      value = await source.ask();
    } catch (error) {
      await localRead;
      if (!isNewest() || !source.isCurrent()) return;
      isAsking = false;
      await source.fail(error);
      return;
    }
    if (!source.isCurrent() || (hasAnswer && !isNewest())) return;
    if (isNewest()) isAsking = false;
    hasAnswer = true;
    source.show(value);
    await source.keep(value).catch(logLocalFailure);
  }

  const following = replicaLoop({ pass: load, onFailure() {} });

  return {
    load,

    /**
     * Loads again because something may have changed. Calls during a running request share the next
     * one: when the app starts, there are several reasons to load at the same time.
     */
    follow(): void {
      requests.cancel();
      void following.request();
    },

    showLocal(): Promise<void> {
      localRead = source.readLocal().then((value) => {
        if (value && !hasAnswer && source.isCurrent()) source.show(value);
      }, logLocalFailure);
      return localRead;
    },

    /** Call this after an accepted change. A running request may miss the change, so it is repeated. */
    outdate(): void {
      hasAnswer = true;
      if (isAsking) void load();
    },
  };
}
