export interface Subscribable {
  subscribe(listener: () => void): () => void;
}

type End = () => void;

/** One end for several. The last begun ends first. */
export const endAll =
  (...ends: End[]): End =>
  () => {
    for (const end of ends.splice(0).reverse()) end();
  };

/**
 * An effect without a screen: runs now, and again when a source's change has changed one of the
 * keys. What a run returns, if that is a function, ends it: before the next run and at the very end.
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
    // A run may change a source itself; that is looked at when it has returned.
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
