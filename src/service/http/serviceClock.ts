/** How far the service's clock is ahead of this device's clock. */
let aheadMs = 0;

/** Call this with the time that an answer of the service names in its `Date` header. */
export function noteServiceTime(time: number): void {
  aheadMs = time - Date.now();
}

/**
 * The current time by the service's clock, in epoch milliseconds. Compare times that the service has given with
 * this time, since the clock of a phone may be wrong by hours.
 *
 * Until the first answer, and in a browser that hides the header, this is the device's own time.
 */
export const serviceNow = (): number => Date.now() + aheadMs;

/** `serviceNow` as an ISO time. */
export const serviceTime = (): string => new Date(serviceNow()).toISOString();
