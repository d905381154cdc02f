export interface Subscribable {
  subscribe(listener: () => void): () => void;
}

type End = () => void;

/** Joins several clean-up functions into one, which calls them in reverse order. */
export const endAll =
  (...ends: End[]): End =>
  () => {
    for (const end of ends.splice(0).reverse()) end();
  };

/**
 * Like React's `useEffect`, for code outside of components. Calls `run` now. When one of the `sources`
 * changes, reads the keys again, and if one of them is different, calls `run` again. If `run` returns a
 * function, that function is called before the next run and at the end. `whenever` itself returns a
 * function that ends all this.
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
    // `run` may itself change a source. The keys are compared again after `run` has returned.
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
