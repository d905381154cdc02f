import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { createRoomAttachmentSave } from './roomAttachmentSave';

const download = vi.fn<() => Promise<NativeSaveResult>>();

beforeEach(() => {
  vi.useFakeTimers();
  download.mockReset().mockResolvedValue('library');
});
afterEach(() => vi.useRealTimers());

test('two quick presses save once, and each notice shows for five seconds', async () => {
  const attachment = createRoomAttachmentSave(download);
  await Promise.all([attachment.save(), attachment.save()]);
  expect(download).toHaveBeenCalledOnce();
  expect(attachment.getState()).toMatchObject({ saving: false, notice: { tone: 'success' } });

  vi.advanceTimersByTime(4000);
  download.mockRejectedValue(new Error('offline'));
  await attachment.save();
  vi.advanceTimersByTime(4999);
  expect(attachment.getState().notice?.key).toBe('spaces_attachment_download_failed');
  vi.advanceTimersByTime(1);
  expect(attachment.getState().notice).toBeNull();
});

test('a save that ends after its card was removed starts no timer', async () => {
  const attachment = createRoomAttachmentSave(download);
  const saving = attachment.save();
  attachment.stop();
  await saving;
  expect(vi.getTimerCount()).toBe(0);
});
