import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { workerPool } from '@/model/async/workerPool';

it('never runs more tasks than the limit, and runs them in order, even after a failure', async () => {
  const run = workerPool(2);
  const started: number[] = [];
  let running = 0;
  let most = 0;
  const results = await Promise.allSettled(
    [0, 1, 2, 3, 4, 5].map((n) =>
      run(async () => {
        started.push(n);
        most = Math.max(most, ++running);
        await wait(n % 3);
        running--;
        if (n === 1) throw new Error('one');
        return n;
      }),
    ),
  );
  expect(most).toBe(2);
  expect(started).toEqual([0, 1, 2, 3, 4, 5]);
  expect(
    results.map((result) => (result.status === 'fulfilled' ? result.value : 'failed')),
  ).toEqual([0, 'failed', 2, 3, 4, 5]);
});
