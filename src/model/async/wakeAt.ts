const LONGEST_DELAY_MS = 2_147_483_647;

/**
 * Calls `wake` at a moment (epoch milliseconds), or earlier if the moment is further away than a timer
 * can wait. For null, `wake` is never called. Returns the function that cancels the call.
 */
export function wakeAt(moment: number | null, wake: () => void): () => void {
  if (moment === null) return () => {};
  const timer = setTimeout(wake, Math.min(Math.max(moment - Date.now(), 0), LONGEST_DELAY_MS));
  return () => clearTimeout(timer);
}
