/**
 * Puts the clock of a page or of a script context ahead by this many milliseconds, or back if negative. Several calls
 * add up. The function is run there as text, so it may use nothing from this file.
 */
export function putClockAhead(ms: number): void {
  const Clock = Date;
  const { now } = Clock;
  Clock.now = () => now() + ms;
  globalThis.Date = new Proxy(Clock, {
    construct: (clock, given, made) =>
      Reflect.construct(clock, given.length > 0 ? given : [Clock.now()], made),
  });
}
