export interface Subscribable {
  subscribe(listener: () => void): () => void;
}

type End = () => void;

/** Joins several clean-up functions into one, which calls each of them once, in reverse order. */
export const endAll =
  (...ends: End[]): End =>
  () => {
    for (const end of ends.splice(0).reverse()) end();
  };

/**
 * Like React's `useEffect`, for code outside of components. Calls `run` now, and again whenever a change of
 * the `sources` has changed one of the keys. If `run` returns a function, that function is called before the
 * next run and at the end. Returns a function that stops listening to the sources and ends the last run.
 */
export function whenever<const Keys extends readonly unknown[]>(
  sources: readonly Subscribable[],
  readKeys: () => Keys,
  run: (keys: Keys) => unknown,
): End {
  let keys: Keys | undefined;
  let result: unknown;
  let isRunning = false;
  let isOver = false;

  function endRun(): void {
    const end = result;
    result = undefined;
    if (typeof end === 'function') end();
  }

  function runIfChanged(): void {
    // If `run` itself changes a source, the keys are compared after `run` has returned (see below).
    if (isRunning || isOver) return;
    const next = readKeys();
    if (keys?.every((key, index) => Object.is(key, next[index]))) return;
    keys = next;
    isRunning = true;
    try {
      endRun();
      result = run(next);
    } finally {
      isRunning = false;
    }
    // `run` itself may have ended the whole watch, by calling the function that `whenever` returns.
    if (isOver) endRun();
    else runIfChanged();
  }

  const unsubscribe = endAll(...sources.map((source) => source.subscribe(runIfChanged)));
  runIfChanged();
  return () => {
    isOver = true;
    unsubscribe();
    endRun();
  };
}

/** Resolves as soon as `isTrue` returns true, now or after a change of the source. */
export async function until(source: Subscribable, isTrue: () => boolean): Promise<void> {
  if (isTrue()) return;
  await new Promise<void>((resolve) => {
    const stop = source.subscribe(() => {
      if (!isTrue()) return;
      stop();
      resolve();
    });
  });
}
