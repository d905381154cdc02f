/** Runs tasks in the order given, at most `limit` at a time. Each call gives its task's result. */
export function workerPool(limit: number): <T>(task: () => T | Promise<T>) => Promise<T> {
  const waiting: (() => void)[] = [];
  let free = limit;
  return async (task) => {
    if (free > 0) free--;
    else await new Promise<void>((start) => waiting.push(start));
    try {
      return await task();
    } finally {
      // The place of a finished task goes straight to the one that has waited longest, so that no new
      // call can take it first.
      const next = waiting.shift();
      if (next) next();
      else free++;
    }
  };
}
