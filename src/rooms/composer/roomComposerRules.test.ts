import { expect, test, vi } from 'vitest';
import type { Room, RoomMember } from '@/model/room/room';
import { roomMembership } from '@/model/room/roomMembership';
import type { RoomPendingAttachment } from './roomComposerContents';
import { roomReadOnlyKey } from './roomComposerRules';
import { buildRoomDraftImageGallery, loadRoomDraftImage } from './roomDraftImages';

const ME = { principalType: 'human', ownerUserId: 'me' } as RoomMember;
const BEN = { principalType: 'human', ownerUserId: 'ben' } as RoomMember;

test.each<[Partial<Room>, string | null | undefined, RoomMember[], string | null]>([
  // The list of rooms is loaded, but the room itself is not.
  [{ membershipStatus: 'active' }, undefined, [], null],
  [{}, undefined, [], null],
  // The person has joined since the room was last opened, so the stored members are outdated.
  [{ membershipStatus: 'active' }, null, [BEN], null],
  [{}, 'm1', [], null],
  [{}, undefined, [BEN, ME], null],
  [{}, undefined, [BEN], 'spaces_public_readonly'],
  [{}, null, [], 'spaces_public_readonly'],
  [{ status: 'archived' }, 'm1', [ME], 'spaces_archived_readonly'],
  [{ status: 'archived', membershipStatus: 'left' }, null, [], 'spaces_left_readonly'],
  // The list of rooms reports the end of a membership, but keeps the membership's id.
  [{ membershipStatus: 'removed' }, 'm1', [ME], 'spaces_removed_readonly'],
])(
  'room %j, membership id %s, members %j: the text instead of the composer is %s',
  (facts, membershipId, members, key) => {
    const room = { status: 'active', ...facts } as Room;
    const membership = roomMembership({ room, membershipId, members, userId: 'me' });
    expect(roomReadOnlyKey(room, membership)).toBe(key);
  },
);

test('the viewer shows pictures that are on the phone or uploaded', async () => {
  const card = (id: string, fields: Partial<RoomPendingAttachment>): RoomPendingAttachment => ({
    id,
    name: id,
    mimeType: 'image/png',
    size: 1,
    uri: '',
    attachmentId: null,
    status: 'ready',
    ...fields,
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
