import { currentOnly } from '@/model/async/currentOnly';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface Source<Value> {
  /** Whether the screen is open, and its account is still signed in. */
  isCurrent(): boolean;
  readLocal(): Promise<Value | null>;
  ask(): Promise<Value>;
  show(value: Value): void;
  /** Stores the service's answer as the local copy. */
  keep(value: Value): Promise<void>;
  /** Called when the newest request has failed. If there is a local copy, it is already shown. */
  fail(error: unknown): unknown;
}

/** The service's answer is valid even if it could not be stored here, so only log the error. */
export const logLocalFailure = (error: unknown): void =>
  console.warn('[agents] the local copy failed', error);

/**
 * Shows the local copy at once, and then the service's answer. If reading the local copy takes longer than
 * the request, the copy is not shown. Of several requests only the newest counts, but the first answer is
 * always shown, even if a newer request is running.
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
     * Loads again because something may have changed. Several calls while a request is running cause only
     * one more request: when the app starts, there are several reasons to load at the same time.
     */
    reload(): void {
      requests.cancel();
      void following.request();
    },

    showLocal(): Promise<void> {
      localRead = source.readLocal().then((value) => {
        if (value && !hasAnswer && source.isCurrent()) source.show(value);
      }, logLocalFailure);
      return localRead;
    },

    /**
     * Call this when the service has accepted a change. The local copy and answers to earlier requests may
     * lack the change, so they are not shown any more. A running request is repeated.
     */
    invalidate(): void {
      hasAnswer = true;
      if (isAsking) void load();
    },
  };
}
