import { afterEach, expect, test, vi } from 'vitest';
import { copyText } from '@/platform/clipboard';

afterEach(() => vi.unstubAllGlobals());

test("the text goes to the desktop host's clipboard, and copying fails if the host refuses", async () => {
  const writeText = vi.fn().mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  vi.stubGlobal('vantorelDesktop', { control: { clipboard: { writeText } } });

  await copyText('vt-1234');
  expect(writeText).toHaveBeenCalledWith('vt-1234');
  await expect(copyText('vt-1234')).rejects.toThrow();
});
