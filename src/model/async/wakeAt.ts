/**
 * The longest wait of one timer. Timers stand still while the device sleeps, and the person can change the clock. So
 * the clock is read again at least this often.
 */
export const LONGEST_WAIT_MS = 5000;

/**
 * Calls `wake` at a moment (epoch milliseconds), and never for null. Returns the function that cancels the call.
 * `now` reads the clock by which the moment is given. This is the device's clock, unless the caller says otherwise.
 */
export function wakeAt(
  moment: number | null,
  wake: () => void,
  now: () => number = Date.now,
): () => void {
  if (moment === null) return () => {};
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    const ms = Math.min(Math.max(moment - now(), 0), LONGEST_WAIT_MS);
    timer = setTimeout(() => (now() < moment ? wait() : wake()), ms);
  };
  wait();
  return () => clearTimeout(timer);
}
