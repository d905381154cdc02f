import type { TestPhone } from '@/sync/testing/testPhone';

const HOUR_MS = 3_600_000;
/** Up to eight days. A message that has waited for a week is not sent any more. */
const SLEEPS_HOURS = [1, 3, 12, 48, 192];

/**
 * What can happen to the time on a person's device. All random runs have these steps. `pick` is a random number
 * for the details.
 */
export const TIME_STEPS = {
  /** Sets the clock to a time up to a day before or after the right one. This does not change the timers. */
  setClock: ({ clock }: TestPhone, pick: number): void =>
    clock.setAhead(((pick % 49) - 24) * HOUR_MS),
  /**
   * The device sleeps for hours or days. In a deep sleep, its timers stand still. After a light one, all timers that
   * were due meanwhile fire.
   */
  sleepLong({ clock }: TestPhone, pick: number): void {
    const ms = (SLEEPS_HOURS[pick % SLEEPS_HOURS.length] ?? 0) * HOUR_MS;
    if (pick % 2 > 0) clock.sleep(ms);
    else clock.advance(ms);
  },
};
