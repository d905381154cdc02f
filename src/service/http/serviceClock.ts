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

/** The service's time, if the device has not slept since the last answer. After a sleep, it is later. */
const leastServiceNow = (): number =>
  lastAnswer ? lastAnswer.time + performance.now() - lastAnswer.at : Number.NEGATIVE_INFINITY;

/**
 * The current time by the service's clock, in epoch milliseconds. Compare times that the service has given with
 * this time, since the clock of a phone may be wrong by hours. As long as `knowsServiceTime` returns false, this is
 * the device's own time.
 *
 * If the device's clock is put back, this time goes on all the same. If it is set forward, this time is wrong until
 * the next answer, because the device may as well have slept.
 */
export const serviceNow = (): number => Math.max(Date.now() + aheadMs, leastServiceNow());

/**
 * Converts a time of this device's clock. The result is never in the future, even if the device's date was wrong
 * at that time or has just been changed. After a sleep it may be too early until the next answer.
 */
export const toServiceTime = (deviceTime: number): number =>
  Math.min(deviceTime + aheadMs, lastAnswer ? leastServiceNow() + HEADER_STEP_MS : Date.now());
