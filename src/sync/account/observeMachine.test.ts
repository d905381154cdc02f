import { expect, test, vi } from 'vitest';
import { observeMachine } from '@/sync/account/observeMachine';

test.each([
  ['granted', () => Promise.resolve(true), 1],
  ['not granted', () => Promise.resolve(false), 0],
  ['failed', () => Promise.reject(new Error('Machine is offline')), 0],
])(
  'two early calls of `release` end an observation that was %s at most once',
  async (_, answer, releases) => {
    const unobserveMachine = vi.fn(async () => {});
    const observation = observeMachine('m', { observeMachine: answer, unobserveMachine });
    observation.release();
    observation.release();
    await new Promise((resolve) => setTimeout(resolve));
    expect(unobserveMachine).toHaveBeenCalledTimes(releases);
  },
);
