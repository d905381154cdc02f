/** Calls every listener. One that throws is reported and keeps the news from nobody. */
export function callAll<Args extends unknown[]>(
  listeners: Iterable<((...args: Args) => void) | undefined>,
  ...args: Args
): void {
  for (const listener of listeners) {
    try {
      listener?.(...args);
    } catch (error) {
      console.error('[relay] a listener failed', error);
    }
  }
}
