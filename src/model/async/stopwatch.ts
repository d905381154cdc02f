/**
 * Returns a function that says how many milliseconds have passed since a moment. The time in which the device sleeps
 * counts too, although `performance.now` may stand still. The stopwatch never runs backwards, even if the person puts
 * the clock back.
 */
export function startStopwatch(since = Date.now()): () => number {
  const started = performance.now();
  return () => Math.max(Date.now() - since, performance.now() - started);
}
