import type { PhoneClock } from '@/sync/testing/phoneClock';
import type { Fate } from '@/sync/testing/phoneWire';

/** How late everything arrives over a slow connection. */
export const SLOW_MS = 6000;
/** The phone's clock fires shorter timers at once. */
const SHORTEST_MS = 10;

/** A connection that can be slow for a while. Nothing overtakes what was delayed before. */
export function createSlowConnection(clock: PhoneClock) {
  let isSlow = false;
  let latestArrival = -1;
  return {
    slowDown(slow: boolean): void {
      isSlow = slow;
    },
    /** To be called for each passage to the phone. */
    delay(): Fate {
      const now = clock.elapsed;
      if (!isSlow && latestArrival < now) return 'pass';
      latestArrival = Math.max(latestArrival + SHORTEST_MS, now + (isSlow ? SLOW_MS : 0));
      return latestArrival - now;
    },
  };
}
