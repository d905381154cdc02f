import { expect, it } from 'vitest';
import { backoff } from '@/model/async/backoff';

it('doubles the delay up to `maxMs`', () => {
  const delays = [0, 1, 4, 5, 2000].map((n) => backoff(n, { baseMs: 1000, maxMs: 30_000 }));
  expect(delays).toEqual([1000, 2000, 16_000, 30_000, 30_000]);
});

it('`jitter` changes the delay at random, evenly in both directions', () => {
  const at = (random: number) =>
    backoff(9, { baseMs: 1000, maxMs: 30_000, jitter: 0.2, random: () => random });
  expect([at(0), at(0.5), at(0.75)]).toEqual([24_000, 30_000, 33_000]);
});
