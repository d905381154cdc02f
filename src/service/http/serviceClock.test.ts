/*
 * Checks that the service's time stays known while the device's clock is changed or the device
 * sleeps. The true time, `now`, is kept beside the faked clock: `pass` moves both, `changeClock`
 * moves only the device's date. The module keeps its state from test to test, so `beforeEach` asks
 * once to give it a fresh answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { noteServiceTime, serviceNow, toServiceTime } from './serviceClock';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
/**
 * The fraction makes the rounding of the header matter: the first answer arrives at 12:00:00.500
 * and names 12:00:00.
 */
const START = Date.parse('2026-05-01T12:00:00.400Z');

/** The true time, which is also the service's. */
let now: number;
beforeEach(() => {
  now = START;
  vi.useFakeTimers({ now });
  ask();
});
afterEach(() => void vi.useRealTimers());

function pass(ms: number): void {
  now += ms;
  vi.advanceTimersByTime(ms);
}
/** While the device sleeps, only its time of day goes on. */
function sleep(ms: number): void {
  now += ms;
  changeClock(ms);
}
const changeClock = (ms: number) => void vi.setSystemTime(Date.now() + ms);

/** The service answers after 0.1 s. `onTheWay` happens before the answer arrives. */
function ask(onTheWay = () => {}): void {
  const askedAt = Date.now();
  pass(100);
  const answeredAt = Math.floor(now / SECOND) * SECOND;
  // A sleep of 8 hours here leaves limits of about -8 h and +2 s for the difference, so the known
  // one stays.
  onTheWay();
  noteServiceTime(answeredAt, askedAt);
}

test.each<[string, ...(() => void)[]]>([
  ['while the clock is right'],
  ['after the answer to a device whose clock is ahead', () => changeClock(3 * HOUR), ask],
  ['after the answer to a device whose clock is behind', () => changeClock(-3 * HOUR), ask],
  ['after the clock was put back, before the next answer', () => changeClock(-3 * HOUR)],
  ['after a sleep, before the next answer', () => sleep(8 * HOUR)],
  ['after a sleep during a request', () => ask(() => sleep(8 * HOUR))],
  ['after the clock was put back during a request', () => ask(() => changeClock(-3 * HOUR))],
])("the service's time is known %s", (_, ...steps) => {
  for (const step of steps) step();
  pass(20 * MINUTE);
  // The result may be off by the 2 s allowed for the header and the 0.1 s of the request.
  expect(Math.abs(serviceNow() - now)).toBeLessThanOrEqual(2.2 * SECOND);
});

test('no converted time is in the future, whenever the date was wrong', () => {
  const offBy = (deviceTime: number) => Math.abs(toServiceTime(deviceTime) - now);
  // The date is now three days ahead, and `writtenAt` with it. `toServiceTime` limits the result
  // by `performance.now`, which a change of the date does not move.
  changeClock(72 * HOUR);
  const writtenAt = Date.now();
  expect(offBy(writtenAt)).toBeLessThanOrEqual(2.2 * SECOND);
  changeClock(-72 * HOUR);
  expect(offBy(writtenAt)).toBeLessThanOrEqual(2.2 * SECOND);
  expect(offBy(Date.now() - HOUR) - HOUR).toBeLessThanOrEqual(2.2 * SECOND);
});
