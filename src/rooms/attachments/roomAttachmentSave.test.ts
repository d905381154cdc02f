import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { createRoomAttachmentSave } from './roomAttachmentSave';

const download = vi.fn<() => Promise<NativeSaveResult>>();

beforeEach(() => {
  vi.useFakeTimers();
  download.mockReset().mockResolvedValue('library');
});
afterEach(() => vi.useRealTimers());

test('two presses save once, and the next notice has its own five seconds', async () => {
  const holder = createRoomAttachmentSave(download);
  await Promise.all([holder.save(), holder.save()]);
  expect(download).toHaveBeenCalledOnce();
  expect(holder.getState()).toMatchObject({ saving: false, notice: { tone: 'success' } });

  vi.advanceTimersByTime(4000);
  download.mockRejectedValue(new Error('offline'));
  await holder.save();
  vi.advanceTimersByTime(4999);
  expect(holder.getState().notice?.key).toBe('spaces_attachment_download_failed');
  vi.advanceTimersByTime(1);
  expect(holder.getState().notice).toBeNull();
});

test('a save that ends after its card was removed starts no timer', async () => {
  const holder = createRoomAttachmentSave(download);
  const saving = holder.save();
  holder.stop();
  await saving;
  expect(vi.getTimerCount()).toBe(0);
});
