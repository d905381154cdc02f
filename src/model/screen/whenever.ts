export interface Subscribable {
  subscribe(listener: () => void): () => void;
}

type End = () => void;

/** Joins several clean-up functions into one, which calls the last one first. */
export const endAll =
  (...ends: End[]): End =>
  () => {
    for (const end of ends.splice(0).reverse()) end();
  };

/**
 * Like React's `useEffect`, for code without a component. Calls `run` now, and again after a change of a
 * source if one of the keys has changed. If `run` returns a function, that function is called before the
 * next run and at the end.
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

  function look(): void {
    // `run` may change a source itself. The keys are compared again once it has returned.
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
    else look();
  }

  const unsubscribe = endAll(...sources.map((source) => source.subscribe(look)));
  look();
  return () => {
    isOver = true;
    unsubscribe();
    endRun();
  };
}
