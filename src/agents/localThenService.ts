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
 * The local copy at once, then the service's. No answer replaces that of a later request, only the
 * newest request can fail, and once the service has spoken the local copy is not shown any more.
 */
export function localThenService<Value>(source: Source<Value>) {
  /** The requests are numbered: the newest, and the newest of which nothing is awaited any more. */
  let newest = 0;
  let settled = 0;
  let hasAnswer = false;
  let localRead: Promise<void> | undefined;

  async function load(): Promise<void> {
    if (!source.isCurrent()) return;
    newest += 1;
    const request = newest;
    let value: Value;
    try {
      value = await source.ask();
    } catch (error) {
      await localRead;
      if (request === newest && request > settled && source.isCurrent()) await source.fail(error);
      return;
    }
    if (request <= settled || !source.isCurrent()) return;
    settled = request;
    hasAnswer = true;
    source.show(value);
    await source.keep(value).catch(logLocalFailure);
  }

  return {
    load,

    showLocal(): Promise<void> {
      localRead = source.readLocal().then((value) => {
        if (value && !hasAnswer && source.isCurrent()) source.show(value);
      }, logLocalFailure);
      return localRead;
    },

    /** The service has accepted a change: what was read before is stale, and is asked for again. */
    outdate(): void {
      hasAnswer = true;
      const isAsking = settled < newest;
      settled = newest;
      if (isAsking) void load();
    },
  };
}
