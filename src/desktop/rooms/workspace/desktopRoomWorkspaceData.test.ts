import { expect, onTestFinished, test, vi } from 'vitest';
import { DesktopRoomDataError } from '@/desktop/rooms/desktopRoomDataPort';
import type { Room, RoomMember } from '@/model/room/room';
import { publishRoomReplicaRevision } from '@/model/room/roomEvents';
import { createDesktopRoomWorkspaceData } from './desktopRoomWorkspaceData';

const readRoom = vi.fn(async (_: string, id: string) => ({ room: { id, name: id } as Room }));
const readMembers = vi.fn(async (): Promise<RoomMember[]> => []);

async function open(roomId: string, accountId = 'me') {
  const data = createDesktopRoomWorkspaceData({
    accountId,
    roomId,
    readRoom,
    readMembers,
    isSignedIn: () => accountId !== 'gone',
  });
  data.start();
  onTestFinished(data.stop);
  const atOnce = data.getState();
  await data.retry();
  return { ...data, atOnce };
}

test('the twelve rooms that were read last show their stored data at once, and are read again', async () => {
  const rooms = Array.from({ length: 13 }, (_, index) => `room ${index}`);
  for (const id of rooms) expect((await open(id)).atOnce.loadState).toBe('loading');
  const second = await open('room 1');
  expect(second.atOnce).toMatchObject({
    loadState: 'ready',
    hasAsked: false,
    room: { id: 'room 1' },
  });
  expect(second.getState().hasAsked).toBe(true);
  expect((await open('room 0')).atOnce.loadState).toBe('loading');
  expect((await open('room 1', 'somebody')).atOnce.loadState).toBe('loading');
});

test.each([
  ['FORBIDDEN', 'unavailable', null],
  ['AUTH_REQUIRED', 'unavailable', null],
  ['NOT_FOUND', 'unavailable', null],
  ['BUSY', 'ready', { id: 'team' }],
])('if reading a shown room fails with %s, the room is %s', async (code, loadState, room) => {
  const data = await open('team');
  readRoom.mockRejectedValueOnce(new DesktopRoomDataError(code, 'No'));
  await data.retry();
  expect(data.getState()).toMatchObject({ loadState, room });
  data.stop();
  expect((await open('team')).atOnce.loadState).toBe(room ? 'ready' : 'loading');
});

test('changes of the room cause a read, new messages do not, and a late answer does not replace a newer one', async () => {
  const data = await open('r');
  readRoom.mockClear();
  let answer = (_: { room: Room }) => {};
  readRoom.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  publishRoomReplicaRevision('other', []);
  publishRoomReplicaRevision('r', ['messages']);
  publishRoomReplicaRevision('r', []);
  publishRoomReplicaRevision(null, []);
  expect(readRoom).toHaveBeenCalledTimes(2);
  await vi.waitFor(() => expect(data.getState().room?.name).toBe('r'));
  answer({ room: { id: 'r', name: 'old' } as Room });
  await Promise.resolve();
  expect(data.getState().room?.name).toBe('r');
});

test('members that arrive after the room are added to it', async () => {
  let answer = (_: RoomMember[]) => {};
  readMembers.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const opening = open('slow');
  await vi.waitFor(() => expect(readMembers).toHaveBeenCalled());
  answer([{ id: 'm' } as RoomMember]);
  expect((await opening).getState().members).toHaveLength(1);
});
