/** How far the service's clock is ahead of this device's clock. */
let aheadMs = 0;
/** The time that the last answer named, and when the answer arrived, by `performance.now`. */
let lastAnswer: { time: number; at: number } | null = null;

/** The `Date` header may be this late: it names whole seconds, and a busy server may name the second before. */
const HEADER_LAG_MS = 2000;

/**
 * Call this with the time that an answer of the service names in its `Date` header, and the device's time at which
 * the request was sent.
 *
 * The service has answered at some moment since the request was sent. Usually this is less than a second, but the
 * device may have slept in between. So an answer only gives limits for the difference of the two clocks. The known
 * difference stays if it is within these limits.
 */
export function noteServiceTime(time: number, askedAt: number): void {
  const most = time + HEADER_LAG_MS - askedAt;
  const least = time - Date.now();
  aheadMs = Math.max(Math.min(aheadMs, most), least);
  lastAnswer = { time, at: performance.now() };
}

/**
 * A time that the service's clock has certainly reached, whatever happens to the device's clock. If the device has
 * slept since the last answer, the service's clock is further on. The result is minus infinity before the first
 * answer, and always in a browser that hides the `Date` header from the page.
 */
export const serviceTimeAtLeast = (): number =>
  lastAnswer ? lastAnswer.time + performance.now() - lastAnswer.at : Number.NEGATIVE_INFINITY;

/**
 * The current time by the service's clock, in epoch milliseconds. Compare times that the service has given with
 * this time, since the clock of a phone may be wrong by hours. Before the first answer, this is the device's own time.
 *
 * If the device's clock is put back, this time goes on all the same. If it is set forward, this time is wrong until
 * the next answer, because the device may as well have slept.
 */
export const serviceNow = (): number => Math.max(Date.now() + aheadMs, serviceTimeAtLeast());

/** `serviceNow` as ISO text. */
export const serviceNowText = (): string => new Date(serviceNow()).toISOString();

/**
 * Converts a time of this device's clock. The result is never in the future, even if the device's date was wrong
 * at that time or has just been changed. After a sleep it may be too early until the next answer.
 */
export const toServiceTime = (deviceTime: number): number =>
  Math.min(deviceTime + aheadMs, lastAnswer ? serviceTimeAtLeast() + HEADER_LAG_MS : Date.now());
