const LONGEST_DELAY_MS = 2_147_483_647;

/**
 * Calls `wake` at a moment (epoch milliseconds), or earlier if the moment is further away than a timer
 * can wait. For null, `wake` is never called. Returns the function that cancels the call.
 *
 * `now` is the current time by the clock that has named the moment. By default that is the device's clock.
 */
export function wakeAt(moment: number | null, wake: () => void, now = Date.now()): () => void {
  if (moment === null) return () => {};
  const timer = setTimeout(wake, Math.min(Math.max(moment - now, 0), LONGEST_DELAY_MS));
  return () => clearTimeout(timer);
}
