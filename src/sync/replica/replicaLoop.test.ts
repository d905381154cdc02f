import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { replicaLoop } from './replicaLoop';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** Each pass takes 100 ms, and fails if "bad" was requested. */
function slowLoop() {
  const start = Date.now();
  const log: string[] = [];
  const loop = replicaLoop<string>({
    async pass(work) {
      log.push(`${Date.now() - start}: ${work.join('+')}`);
      await wait(100);
      if (work.includes('bad')) throw new Error('refused');
    },
    onFailure: (_error, work) => log.push(`failed ${work.join('+')}`),
    onRest: () => log.push('rest'),
  });
  return { loop, log };
}

it('handles all requests that arrive during a pass in one further pass, even after a failure', async () => {
  const { loop, log } = slowLoop();
  const run = loop.request('bad').then(() => log.push('settled'));
  await vi.advanceTimersByTimeAsync(50);
  void loop.request('a');
  void loop.request('b');
  await vi.runAllTimersAsync();
  await run;
  expect(log).toEqual(['0: bad', 'failed bad', '100: a+b', 'rest', 'settled']);
});

it('a late retry does not delay an earlier one', async () => {
  const { loop, log } = slowLoop();
  loop.requestLater(300_000, 'far');
  loop.requestLater(5000, 'near');
  loop.requestLater(6000, 'between');
  await vi.runAllTimersAsync();
  expect(log).toEqual(['5000: far+near+between', 'rest']);
});

it('does nothing after `stop`', async () => {
  const { loop, log } = slowLoop();
  void loop.request('bad');
  await vi.advanceTimersByTimeAsync(50);
  void loop.request('noted');
  loop.requestLater(10, 'timed');
  loop.stop();
  await loop.request('late');
  await vi.runAllTimersAsync();
  expect(log).toEqual(['0: bad']);
});

it('works on two items at a time until stopped, even if one fails', async () => {
  const { loop, log } = slowLoop();
  const start = Date.now();
  const done = loop.forEach(
    [1, 2, 3, 4, 5],
    async (item) => {
      log.push(`${Date.now() - start}: ${item}`);
      await wait(item * 100);
      if (item === 1) throw new Error('refused');
    },
    (item) => log.push(`failed ${item}`),
  );
  await vi.advanceTimersByTimeAsync(250);
  loop.stop();
  await vi.runAllTimersAsync();
  await done;
  expect(log).toEqual(['0: 1', '0: 2', 'failed 1', '100: 3', '200: 4']);
});
