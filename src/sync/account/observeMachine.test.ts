import { expect, test, vi } from 'vitest';
import { observeMachine } from '@/sync/account/observeMachine';

test.each([
  ['begins', () => Promise.resolve(true), 1],
  ['is refused', () => Promise.resolve(false), 0],
  ['fails', () => Promise.reject(new Error('Machine is offline')), 0],
])(
  'if an observation %s after two calls of `release`, it is ended at most once',
  async (_, answer, releases) => {
    const unobserveMachine = vi.fn(async () => {});
    const observation = observeMachine('m', { observeMachine: answer, unobserveMachine });
    observation.release();
    observation.release();
    await new Promise((resolve) => setTimeout(resolve));
    expect(unobserveMachine).toHaveBeenCalledTimes(releases);
  },
);
