import { beforeEach, expect, test, vi } from 'vitest';
import { getItem, keyValue } from '@/platform/keyValue';
import {
  clearAllChatDrafts,
  getChatDraft,
  getChatDraftPreview,
  removeChatDraft,
  saveChatDraft,
  subscribeChatDrafts,
} from '@/storage/documents/chatDrafts';
import { flushChatOutboundStorage } from '@/storage/documents/chatOutbound';
import { fileDraftsOf } from '@/storage/documents/fileDrafts';
import {
  clearAllRoomDrafts,
  getRoomDraft,
  getRoomDraftPreview,
  saveRoomDraft,
  subscribeRoomDrafts,
} from '@/storage/documents/roomDrafts';

beforeEach(() => Promise.all([clearAllChatDrafts(), clearAllRoomDrafts()]));

const file = {
  path: '/w/a.png',
  name: 'a.png',
  mimeType: 'image/png',
  kind: 'image',
  byteSize: 3,
  sha256: 'A'.repeat(64),
  previewData: 'data:',
} as const;

test('a chat draft keeps complete and unfinished attachments without their previews', () => {
  const { byteSize: _size, sha256: _digest, ...unfinished } = { ...file, uploadId: 'u' };
  const attachments = [file, { ...file, mimeType: '' }, { ...file, sha256: undefined }, unfinished];
  saveChatDraft('u', 's', { text: '', attachments });
  const { previewData: _, ...description } = file;
  expect(getChatDraft('u', 's')).toEqual({
    text: '',
    attachments: [
      { ...description, sha256: 'a'.repeat(64) },
      { path: '/w/a.png', name: 'a.png', mimeType: 'image/png', kind: 'image', uploadId: 'u' },
    ],
  });
  expect(getChatDraftPreview('u', 's')).toBe('');
});

test('listeners are called only if a draft has really changed', async () => {
  const listener = vi.fn();
  const unsubscribe = subscribeChatDrafts(listener);
  saveChatDraft('u', 's', { text: '', attachments: [] });
  saveChatDraft('u', 's', { text: '  ', attachments: [] });
  saveChatDraft('u', 's', { text: '  ', attachments: [] });
  removeChatDraft('u', 'other');
  expect(listener).toHaveBeenCalledTimes(1);
  saveChatDraft('u', 's', { text: '', attachments: [] });
  unsubscribe();
  expect(listener).toHaveBeenCalledTimes(2);
  await vi.waitFor(async () => expect(await getItem('vantorel:chatDrafts:v2')).toBe('{}'));
});

test('a document that is too large for the disk does not keep the others from being stored', async () => {
  const { setItems } = keyValue;
  const write = vi.spyOn(keyValue, 'setItems').mockImplementation(async (values) => {
    if (values.has('vantorel:fileDrafts:v1')) throw new DOMException('full', 'QuotaExceededError');
    await setItems(values);
  });
  const fileDraft = fileDraftsOf('u', 'machine')('/w/a');
  fileDraft.save({ text: 'long', origin: 'o' });
  saveChatDraft('u', 's', { text: 'typed', attachments: [] });
  await flushChatOutboundStorage();
  expect(await getItem('vantorel:chatDrafts:v2')).toContain('typed');
  write.mockRestore();
  fileDraft.remove();
});

test('a room draft is kept while it has a text or files; mentions alone are not enough', () => {
  const listener = vi.fn();
  const unsubscribe = subscribeRoomDrafts(listener);
  const upload = { attachmentId: 'f', name: 'a', mimeType: 'x', size: 1.5 };
  const attachments = [upload, { ...upload, size: -1 }, { ...upload, attachmentId: '' }];
  const mentionMembershipIds = ['m1', '', 7 as unknown as string, 'm2'];
  saveRoomDraft('u', 'r', { text: '', attachments, mentionMembershipIds });
  expect(getRoomDraft('u', 'r')).toEqual({
    text: '',
    attachments: [upload],
    mentionMembershipIds: ['m1', 'm2'],
  });
  expect(getRoomDraftPreview('u', 'r')).toBe('[File]');
  expect(getRoomDraftPreview('u', 'r', true)).toBe('');
  saveRoomDraft('u', 'r', { text: '', attachments, mentionMembershipIds: ['m2', 'm1'] });
  expect(listener).toHaveBeenCalledTimes(2);
  saveRoomDraft('u', 'r', { text: '', attachments: [], mentionMembershipIds });
  unsubscribe();
  expect(getRoomDraft('u', 'r')).toBeNull();
});
