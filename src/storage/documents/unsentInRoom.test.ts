import { expect, test, vi } from 'vitest';
import { lastingStore } from '@/platform/lastingStore';

test('a room may have unsent text until all drafts and unsent messages could be read', async () => {
  vi.useFakeTimers();
  const getItem = vi.spyOn(lastingStore, 'getItem').mockRejectedValue(new Error('locked'));
  const { mayHaveUnsentIn } = await import('./unsentInRoom');
  const answer = mayHaveUnsentIn('me', 'r');
  await vi.advanceTimersByTimeAsync(5000);
  expect(await answer).toBe(true);
  getItem.mockResolvedValue(null);
  expect(await mayHaveUnsentIn('me', 'r')).toBe(false);
});
