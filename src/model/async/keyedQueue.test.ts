import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { keyedQueue } from '@/model/async/keyedQueue';

it('runs the tasks of one key one after another, and those of different keys at the same time', async () => {
  const queue = keyedQueue();
  const log: string[] = [];
  const task = (name: string, ms: number) => async () => {
    log.push(`${name} starts`);
    await wait(ms);
    log.push(`${name} ends`);
  };
  queue.run('x', task('x1', 20));
  queue.run('x', task('x2', 0));
  queue.run('y', task('y1', 5));
  await queue.idle();
  expect(log).toEqual(['x1 starts', 'y1 starts', 'y1 ends', 'x1 ends', 'x2 starts', 'x2 ends']);
});

it('rejects only for the caller of a task that fails', async () => {
  const queue = keyedQueue();
  const failing = queue.run('x', () => {
    throw new Error('disk full');
  });
  const next = queue.run('x', () => 'fine');
  await expect(failing).rejects.toThrow('disk full');
  expect(await next).toBe('fine');
});

it('`idle` also waits for tasks that are added meanwhile; then no key is left', async () => {
  const queue = keyedQueue<string | undefined>();
  let done = 0;
  queue.run('x', () => {
    queue.run('x', () => {
      done++;
    });
  });
  queue.run(undefined, () => wait(20));
  await queue.idle('x');
  expect([done, queue.size]).toEqual([1, 1]);
  await queue.idle(undefined);
  expect(queue.size).toBe(0);
});
