import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { RoomMessage, RoomSummary } from '@/model/room/room';
import {
  applyRoomMessageToListSnapshot,
  applyRoomReadToListSnapshot,
  clearRoomListSnapshots,
  getRoomBodyPreview,
  getRoomListSnapshot,
  mergeRoomListSnapshot,
  setRoomBodyPreview,
  setRoomListSnapshot,
  showRoomAsRead,
  sortRoomListItems,
  subscribeRoomListSnapshots,
} from '@/model/stores/roomListSnapshot';

const room = (id: string, fields: Partial<RoomSummary> = {}): RoomSummary => ({
  id,
  name: id,
  status: 'active',
  visibility: 'private',
  joinPolicy: 'open',
  humanCount: 1,
  agentCount: 0,
  lastSequence: '0',
  membershipRole: 'member',
  pinnedAt: null,
  updatedAt: '2026-01-01T00:00:00.000Z',
  historyFromSequence: '1',
  ...fields,
});

const message = (sequence: string, fields: Partial<RoomMessage> = {}): RoomMessage => ({
  id: `m${sequence}`,
  roomId: 'r',
  sequence,
  kind: 'text',
  source: 'app',
  text: sequence,
  attachments: [],
  author: { membershipId: 'x', principalType: 'human', ownerUserId: 'other', displayName: 'X' },
  deletedAt: null,
  createdAt: `2026-01-02T00:00:00.${sequence.slice(-3).padStart(3, '0')}Z`,
  ...fields,
});

const list = (...rooms: RoomSummary[]) => ({ rooms, pendingRequests: [] });

beforeEach(clearRoomListSnapshots);

test('pinned rooms are first, sorted by the time of pinning; the others by activity, then by id', () => {
  const sorted = sortRoomListItems([
    room('b'),
    room('a'),
    room('busy', { latestMessage: message('1') }),
    room('pin10', { pinnedAt: '2025-01-01T10:00:00.000Z' }),
    room('pin11', { pinnedAt: '2025-01-01T11:00:00.000Z' }),
  ]);
  expect(sorted.map(({ id }) => id)).toEqual(['pin11', 'pin10', 'busy', 'a', 'b']);
});

test('if a room is listed twice, the entry with the greater sequence is used', () => {
  const [kept] = sortRoomListItems([
    room('r', { lastSequence: '9007199254740993', name: 'later' }),
    room('r', { lastSequence: '9007199254740992', name: 'earlier' }),
  ]);
  expect(kept?.name).toBe('later');
});

describe('a list from the service', () => {
  const held = { lastSequence: '30', lastReadSequence: '30', latestMessage: message('30') };
  test.each([
    [
      'does not replace a newer message or a later read mark',
      held,
      { lastSequence: '28', lastReadSequence: '25', unreadCount: 1 },
      { lastSequence: '30', lastReadSequence: '30', unreadCount: 0, latestMessage: message('30') },
    ],
    [
      'is used if it is newer',
      held,
      { lastSequence: '31', lastReadSequence: '30', unreadCount: 1 },
      { lastSequence: '31', lastReadSequence: '30', unreadCount: 1 },
    ],
    [
      'does not mark a room as read if this device has a newer unread message',
      { ...held, lastReadSequence: '20', unreadCount: 1 },
      { lastSequence: '28', lastReadSequence: '20', unreadCount: 0 },
      { lastSequence: '30', unreadCount: 1 },
    ],
    [
      'does not mark a room as unread because of deleted messages',
      { lastSequence: '20', lastReadSequence: '20' },
      { lastSequence: '28', lastReadSequence: '0', historyFromSequence: '29', unreadCount: 0 },
      { unreadCount: 0 },
    ],
  ])('%s', (_, previous, next, expected) => {
    const merged = mergeRoomListSnapshot(list(room('r', previous), room('gone')), {
      ...list(room('r', next)),
    });
    expect(merged.rooms).toMatchObject([expected]);
  });
});

test('a new message moves its room to the top, and a repeated one changes nothing', () => {
  setRoomListSnapshot('me', list(room('first', { unreadCount: 7 }), room('r')));
  const listener = vi.fn();
  const unsubscribe = subscribeRoomListSnapshots(listener);
  applyRoomMessageToListSnapshot('me', message('5'));
  applyRoomMessageToListSnapshot('me', message('5'));
  applyRoomMessageToListSnapshot('me', message('9', { roomId: 'unknown' }));
  unsubscribe();
  expect(listener).toHaveBeenCalledTimes(1);
  expect(getRoomListSnapshot('me')?.rooms).toMatchObject([
    { id: 'r', lastSequence: '5', unreadCount: 1 },
    { id: 'first', unreadCount: 1 },
  ]);
});

test('a room that the user has left is never unread', () => {
  const rooms = [room('r'), room('left', { membershipStatus: 'left' })];
  setRoomListSnapshot('me', list(...rooms.map((held) => ({ ...held, unreadCount: 3 }))));
  expect(getRoomListSnapshot('me')?.rooms).toMatchObject([
    { id: 'left', unreadCount: 0 },
    { id: 'r', unreadCount: 1 },
  ]);
});

test('an open room is not unread; when it is closed, messages after the read mark are unread again', () => {
  const unread = () => getRoomListSnapshot('me')?.rooms[0]?.unreadCount;
  const held = room('r', { lastReadSequence: '4', lastSequence: '5', unreadCount: 1 });
  setRoomListSnapshot('me', list(held));
  const leave = showRoomAsRead('me', 'r');
  expect(unread()).toBe(0);
  setRoomListSnapshot('me', list(held));
  applyRoomMessageToListSnapshot('me', message('6'));
  expect(unread()).toBe(0);
  leave();
  expect(unread()).toBe(1);

  const leaveAgain = showRoomAsRead('me', 'r');
  applyRoomReadToListSnapshot('me', 'r', '6');
  leaveAgain();
  expect(unread()).toBe(0);
});

test('a stored preview is used until the room has a newer message', () => {
  setRoomListSnapshot('me', list(room('r')));
  setRoomBodyPreview('me', 'r', message('5'), message('4'));
  expect(getRoomBodyPreview('me', 'r', message('5'))).toEqual(message('4'));
  expect(getRoomBodyPreview('me', 'r', message('6'))).toBeUndefined();
  setRoomBodyPreview('me', 'r', message('6'), null);
  expect(getRoomBodyPreview('me', 'r', message('6'))).toBeNull();
  setRoomListSnapshot('me', list());
  expect(getRoomBodyPreview('me', 'r', message('6'))).toBeUndefined();
});
