import { expect, test, vi } from 'vitest';
import { pickDesktopAvatar } from './pickDesktopAvatar';

const LIMIT = 10 * 1024 * 1024;

test.each([
  [0, false],
  [LIMIT, true],
  [LIMIT + 1, false],
])('a file of %d bytes is accepted: %s', async (size, isAccepted) => {
  const readBytes = vi.fn(async () => new Uint8Array());
  const picture = Uint8Array.of(1);
  const picked = pickDesktopAvatar(
    async () => ({ size, readBytes }),
    async () => picture,
  );
  if (isAccepted) expect(await picked).toBe(picture);
  else await expect(picked).rejects.toThrow('10 MiB');
  expect(readBytes).toHaveBeenCalledTimes(isAccepted ? 1 : 0);
});
