import { expect, it, vi } from 'vitest';
import { singleFlight } from '@/model/async/singleFlight';

it('shares a run among concurrent callers and starts a new one afterwards', async () => {
  let count = 0;
  const load = singleFlight(async () => ++count);
  expect(await Promise.all([load(), load(), load()])).toEqual([1, 1, 1]);
  expect(await load()).toBe(2);
});

it('starts a new run for the first caller after a failure', async () => {
  const run = vi
    .fn<() => Promise<string>>()
    .mockImplementationOnce(() => {
      throw new Error('broken');
    })
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue('done');
  const load = singleFlight(run);
  await expect(load()).rejects.toThrow('broken');
  const callers = await Promise.allSettled([load(), load()]);
  expect(callers.map((caller) => caller.status)).toEqual(['rejected', 'rejected']);
  expect(await load()).toBe('done');
  expect(run).toHaveBeenCalledTimes(3);
});

it('starts separate runs for different keys', async () => {
  const run = vi.fn(async (id: string) => id);
  const load = singleFlight(run, (id) => id);
  expect(await Promise.all([load('a'), load('b'), load('a')])).toEqual(['a', 'b', 'a']);
  expect(run).toHaveBeenCalledTimes(2);
});
