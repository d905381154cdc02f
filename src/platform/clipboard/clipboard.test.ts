import { afterEach, expect, test, vi } from 'vitest';
import { copyText } from '@/platform/clipboard';

afterEach(() => vi.unstubAllGlobals());

test("a desktop host's clipboard takes the text, and its refusal is a failure", async () => {
  const writeText = vi.fn().mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  vi.stubGlobal('vantorelDesktop', { control: { clipboard: { writeText } } });

  await copyText('vt-1234');
  expect(writeText).toHaveBeenCalledWith('vt-1234');
  await expect(copyText('vt-1234')).rejects.toThrow();
});
