/**
 * Returns a function that says how many milliseconds have passed since a moment. Counts also while the device sleeps,
 * when `performance.now` may stand still, and while the person puts the clock back.
 */
export function startStopwatch(since = Date.now()): () => number {
  const started = performance.now();
  return () => Math.max(Date.now() - since, performance.now() - started);
}
