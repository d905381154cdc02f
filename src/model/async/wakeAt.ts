/**
 * The longest wait of one timer. Timers stand still while the device sleeps, and the person can change the clock. So
 * the clock is read again this often.
 */
export const LONGEST_WAIT_MS = 5000;

/** Calls `wake` at a moment (epoch milliseconds), and never for null. Returns the function that cancels the call. */
export function wakeAt(moment: number | null, wake: () => void): () => void {
  if (moment === null) return () => {};
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    const ms = Math.min(Math.max(moment - Date.now(), 0), LONGEST_WAIT_MS);
    timer = setTimeout(() => (Date.now() < moment ? wait() : wake()), ms);
  };
  wait();
  return () => clearTimeout(timer);
}
