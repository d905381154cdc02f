/** Runs tasks in the order given, at most `limit` at a time. Each call returns its task's result. */
export function workerPool(limit: number): <T>(task: () => T | Promise<T>) => Promise<T> {
  const waiting: (() => void)[] = [];
  let free = limit;
  return async (task) => {
    if (free > 0) free--;
    else await new Promise<void>((start) => waiting.push(start));
    try {
      return await task();
    } finally {
      // The task that has waited longest starts at once, so that no new call can start before it.
      const next = waiting.shift();
      if (next) next();
      else free++;
    }
  };
}
