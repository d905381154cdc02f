import { expect, test, vi } from 'vitest';
import type { RoomPendingAttachment } from './roomComposerContents';
import { roomReadOnlyKey } from './roomComposerRules';
import { buildRoomDraftImageGallery, loadRoomDraftImage } from './roomDraftImages';

test.each([
  ['active', undefined, 'm1', null],
  ['active', undefined, null, 'spaces_public_readonly'],
  ['archived', 'active', 'm1', 'spaces_archived_readonly'],
  ['archived', 'left', null, 'spaces_left_readonly'],
  ['active', 'removed', null, 'spaces_removed_readonly'],
] as const)('room %s, membership %s with id %s: %s', (status, membershipStatus, id, key) => {
  expect(roomReadOnlyKey({ status, membershipStatus }, id)).toBe(key);
});

test('the viewer has the pictures that the phone or the service holds', async () => {
  const card = (id: string, fields: Partial<RoomPendingAttachment>): RoomPendingAttachment => ({
    ...{ id, name: id, mimeType: 'image/png', size: 1, uri: '' },
    ...{ attachmentId: null, status: 'ready', ...fields },
  });
  const picked = card('picked', { uri: 'file:///a.png', attachmentId: 'a1' });
  const restored = card('restored', { attachmentId: 'a2' });
  const strip = [card('heic', { mimeType: 'image/heic', attachmentId: 'a0' }), picked, restored];

  expect(buildRoomDraftImageGallery(strip, 'heic')).toBeNull();
  expect(buildRoomDraftImageGallery(strip, 'restored')).toMatchObject({
    images: [{ key: 'picked' }, { key: 'restored' }],
    initialIndex: 1,
  });
  const ask = vi.fn(async (roomId: string, id: string) => `https://storage/${roomId}/${id}`);
  expect(await loadRoomDraftImage('r', picked, ask)).toBe('file:///a.png');
  expect(await loadRoomDraftImage('r', restored, ask)).toBe('https://storage/r/a2');
  expect(ask).toHaveBeenCalledOnce();
});
