import { expect, test, vi } from 'vitest';
import { createUploadFailures } from './uploadFailures';

test('if the system never shows an alert, the person still learns of later failures', async () => {
  vi.useFakeTimers();
  const alert = vi.fn(() => new Promise<void>(() => {}));
  const failures = createUploadFailures({
    alert,
    isWanted: () => true,
    othersEnded: () => Promise.resolve(),
  });
  for (const name of ['a', 'b']) await failures.add(name, new Error('EACCES'));
  expect(alert).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(alert).toHaveBeenLastCalledWith('上传失败', expect.stringMatching('b'));
});
