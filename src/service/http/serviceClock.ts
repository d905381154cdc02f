/** How far the service's clock is ahead of this device's clock. */
let aheadMs = 0;
/** The time that the last answer named, and when the answer arrived, by `performance.now`. */
let lastAnswer: { time: number; at: number } | null = null;

/** The `Date` header names whole seconds. */
const HEADER_STEP_MS = 1000;

/**
 * Call this with the time that an answer of the service names in its `Date` header, and the device's time at which
 * the request was sent.
 *
 * The service has answered at some moment between then and now. Usually that is less than a second, but a device
 * may also fall asleep in between. So the known difference of the two clocks only changes if it does not fit.
 */
export function noteServiceTime(time: number, askedAt: number): void {
  const most = time + HEADER_STEP_MS - askedAt;
  const least = time - Date.now();
  aheadMs = Math.max(Math.min(aheadMs, most), least);
  lastAnswer = { time, at: performance.now() };
}

/** False until the first answer. Always false in a browser that hides the `Date` header from the page. */
export const knowsServiceTime = (): boolean => lastAnswer !== null;

/**
 * The current time by the service's clock, in epoch milliseconds. Compare times that the service has given with
 * this time, since the clock of a phone may be wrong by hours. As long as `knowsServiceTime` returns false, this is
 * the device's own time.
 *
 * If the device's clock is put back after the last answer, the time since then is taken from `performance.now`. That
 * alone would not do, because it may stand still while the device sleeps.
 */
export function serviceNow(): number {
  const byClock = Date.now() + aheadMs;
  if (!lastAnswer) return byClock;
  return Math.max(byClock, lastAnswer.time + performance.now() - lastAnswer.at);
}

/** Converts a time of this device's clock. Times in the future come from a clock that was wrong, and give now. */
export const toServiceTime = (deviceTime: number): number =>
  Math.min(deviceTime + aheadMs, serviceNow());
