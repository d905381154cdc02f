import { expect, it } from 'vitest';
import { inBatches } from '@/model/async/inBatches';

it('processes the first item at once, and then all items that came meanwhile together', async () => {
  const runs: string[] = [];
  const ends: (() => void)[] = [];
  const write = inBatches(
    (items: string[]) =>
      new Promise<number>((resolve, reject) => {
        runs.push(items.join());
        ends.push(() => (items.includes('bad') ? reject(new Error('full')) : resolve(runs.length)));
      }),
    ([key]) => key,
  );
  const turn = () => new Promise((resolve) => setTimeout(resolve));

  const first = write('a1');
  await turn();
  const second = Promise.allSettled([write('a2'), write('bad'), write('a3')]);
  await turn();
  expect(runs).toEqual(['a1', 'bad']);
  ends.shift()?.();
  expect(await first).toBe(2);
  await turn();
  expect(runs).toEqual(['a1', 'bad', 'a2,a3']);

  const third = write('a4');
  for (const end of ends) end();
  expect(await second).toMatchObject([{ value: 3 }, { status: 'rejected' }, { value: 3 }]);
  await turn();
  expect(runs.at(-1)).toBe('a4');
  ends.at(-1)?.();
  expect(await third).toBe(4);
});
