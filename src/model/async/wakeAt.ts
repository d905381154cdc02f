const LONGEST_DELAY_MS = 2_147_483_647;

/** Calls at a moment (epoch milliseconds), or earlier if no timer reaches that far. Gives its end. */
export function wakeAt(moment: number | null, wake: () => void): () => void {
  if (moment === null) return () => {};
  const timer = setTimeout(wake, Math.min(Math.max(moment - Date.now(), 0), LONGEST_DELAY_MS));
  return () => clearTimeout(timer);
}
