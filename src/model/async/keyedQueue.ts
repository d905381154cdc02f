export interface KeyedQueue<K> {
  /** Runs the task after all earlier tasks of the same key. Returns the task's result. */
  run<T>(key: K, task: () => T | Promise<T>): Promise<T>;
  /**
   * Waits until the key has no task left, including tasks that are added meanwhile. If no key is given,
   * waits for the tasks of all keys.
   */
  idle(key?: K): Promise<void>;
  /** Number of keys with work. */
  readonly size: number;
}

/**
 * Runs one task at a time for each key, in order. A failure reaches only the caller of that task; the next
 * task is still run.
 */
export function keyedQueue<K = string>(): KeyedQueue<K> {
  /** The last task of each busy key; these promises never reject. */
  const tails = new Map<K, Promise<void>>();
  return {
    run(key, task) {
      const result = (tails.get(key) ?? Promise.resolve()).then(task);
      const settle = () => {
        if (tails.get(key) === tail) tails.delete(key);
      };
      const tail = result.then(settle, settle);
      tails.set(key, tail);
      return result;
    },
    async idle(...keys) {
      // Counts the arguments, because `undefined` can be a key.
      if (keys.length === 0) {
        while (tails.size > 0) await Promise.all(tails.values());
        return;
      }
      const [key] = keys as [K];
      while (tails.has(key)) await tails.get(key);
    },
    get size() {
      return tails.size;
    },
  };
}
