/** Calls every listener. If one throws, the error is logged and the others are still called. */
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
