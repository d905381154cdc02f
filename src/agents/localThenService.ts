import { currentOnly } from '@/model/async/currentOnly';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface Source<Value> {
  /** The screen is open, and its account signed in. */
  isCurrent(): boolean;
  readLocal(): Promise<Value | null>;
  ask(): Promise<Value>;
  show(value: Value): void;
  /** Makes the service's answer the local copy. */
  keep(value: Value): Promise<void>;
  /** The newest request has failed. The local copy, if there is one, has been shown by then. */
  fail(error: unknown): unknown;
}

/** What the service has answered stands, whether or not the phone can write it down. */
export const logLocalFailure = (error: unknown): void =>
  console.warn('[agents] the local copy failed', error);

/**
 * The local copy at once, then the service's, after which the local copy is not shown any more. Only
 * the newest request counts; but the very first answer is shown, though it may be out of date.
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
     * Asks because something may have changed. A start alone gives half a dozen such reasons: those
     * that come while an answer is on its way share the next request.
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

    /** The service has accepted a change: what was read before is stale, and is asked for again. */
    outdate(): void {
      hasAnswer = true;
      if (isAsking) void load();
    },
  };
}
