/*
 * Checks when the scheduler begins its runs, and what its callers get. The table's cases replay
 * timed requests on a fake clock and compare the start times of the runs. The last test covers a
 * shared and a failed run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import { createBadgeSyncScheduler } from '@/shell/badge/badgeSyncScheduler';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

type Request = [at: number, delay?: number | 'now'];

/**
 * Each request restarts the default wait of 150 ms, so the last one, at 90 ms, decides: 90 + 150 =
 * 240.
 */
const burst = Array.from({ length: 10 }, (_, index): Request => [index * 10]);

// A run takes 50 ms.
test.each<[what: string, requests: Request[], runsBegin: number[]]>([
  ['ten requests within 100 ms lead to one run', burst, [240]],
  ['an immediate run replaces a scheduled one', [[0], [20, 'now']], [20]],
  [
    'several requests during a run lead to one more run, after the shortest delay',
    [
      [0, 'now'],
      [10, 150],
      [20, 30],
      [30, 90],
    ],
    [0, 80],
  ],
  [
    'a request for an immediate run during a run leads to another run right afterwards',
    [
      [0, 'now'],
      [10, 'now'],
    ],
    [0, 50],
  ],
  [
    'a request for an immediate run does not shorten the delay of an earlier request',
    [[0, 'now'], [10], [20, 'now']],
    [0, 200],
  ],
])('%s', async (_what, requests, runsBegin) => {
  const began: number[] = [];
  // A delay requested during a run counts from the end of that run. With 150, 30 and 90 requested
  // during a run from 0 to 50, the next one begins at 50 + 30 = 80.
  const scheduler = createBadgeSyncScheduler(async () => {
    began.push(Date.now());
    await delay(50);
  });
  for (const [at, wait] of requests) {
    setTimeout(() => (wait === 'now' ? scheduler.runNow() : scheduler.schedule(wait)), at);
  }
  // This also fires the timers that a finished run sets, so a superfluous run would appear in
  // `began`.
  await vi.runAllTimersAsync();
  // A timer without delay fires a millisecond later, so the times are rounded.
  expect(began.map((at) => Math.round(at / 10) * 10)).toEqual(runsBegin);
});

test('callers share the current run, and a failed run does not prevent the next one', async () => {
  const task = vi.fn<() => Promise<number>>().mockRejectedValueOnce('broken').mockResolvedValue(3);
  const scheduler = createBadgeSyncScheduler(task);
  scheduler.schedule();
  await vi.runAllTimersAsync();

  // The second call gets the promise of the first. It also requests one more run, but that waits
  // for a fake timer which nobody advances, so the task has been called twice: once failing, once
  // shared.
  expect(await Promise.all([scheduler.runNow(), scheduler.runNow()])).toEqual([3, 3]);
  expect(task).toHaveBeenCalledTimes(2);
});
