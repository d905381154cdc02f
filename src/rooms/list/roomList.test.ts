import { expect, test, vi } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const OTHER_PHONE = '+8613900139000';
const PIN = 'PATCH /rooms/a/preferences';
const DELETION = 'DELETE /rooms/a/record';
const REFUSE = { type: 'refuse', status: 400 } as const;

/** The rooms "a" and "b", each with one unread message. The message in "b" is newer. */
async function openList({ lastSequence = '1' } = {}) {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  for (const id of ['a', 'b']) {
    control.addRoom(userId, { id, name: id }, lastSequence);
    control.addRoomMessage(id, 'Ben', `old ${id}`);
  }
  await phone.signIn();
  await phone.idle();
  const tell = vi.fn();
  const list = phone.app.createRoomList(userId, { tell, openRoom: vi.fn() });
  list.start();
  const room = (id: string) => list.getState().rooms.get(id) ?? expect.unreachable(id);
  return { ...world, list, tell, room, order: () => list.getState().roomIds.join('') };
}

test('a pin shows at once, even after an older list arrives and after an offline restart', async () => {
  const { phone, list, room, order } = await openList();
  const send = phone.hold('request', PIN);
  void list.togglePin(room('a'));
  expect(order()).toBe('ab');
  list.focus();
  await phone.idle();
  expect(order()).toBe('ab');

  phone.hold('request', 'GET /rooms');
  send();
  await phone.idle();
  phone.setOnline(false);
  await phone.launch();
  await phone.idle();
  expect(phone.app.getRoomListSnapshot(userId)?.rooms.map(({ id }) => id)).toEqual(['a', 'b']);
});

test('a refused pin is undone, but newer changes of the room stay', async () => {
  const { phone, control, list, room, tell } = await openList();
  control.next(PIN, REFUSE, 2);
  const answers = [phone.hold('answer', PIN), phone.hold('answer', PIN)];
  void list.togglePin(room('a'));
  void list.togglePin(room('a'));
  control.addRoomMessage('a', 'Ben', 'new');
  for (const answer of answers) {
    await phone.idle();
    answer();
  }
  await phone.idle();
  expect(room('a')).toMatchObject({ pinnedAt: null, latestMessage: { text: 'new' } });
  expect(tell).toHaveBeenCalledWith('spaces_pin_failed');
});

test.each([
  ['41', '42'],
  ['9'.repeat(20), `1${'0'.repeat(20)}`],
])(
  'deleting the record of a room with last sequence %s sets its history to begin at %s',
  async (last, floor) => {
    const { phone, control, list, room } = await openList({ lastSequence: last });
    const empty = { latestMessage: null, unreadCount: 0, historyFromSequence: floor };
    control.next(DELETION, { type: 'alter', answer: { historyFromSequence: undefined } });
    const sync = phone.hold('request', 'GET /rooms');
    void list.removeRoom(room('a'));
    expect(room('a').latestMessage).toBeNull();
    await phone.idle();
    expect(await phone.app.db.getRoomSummaries(userId)).toMatchObject([{ id: 'b' }, empty]);
    expect(await phone.app.db.getRoomMessages(userId, 'a')).toEqual([]);
    sync();
    await phone.idle();
    expect(room('a')).toMatchObject(empty);
    expect(await phone.app.db.getRoomMessages(userId, 'a')).toEqual([]);
  },
);

test('a message that arrives right after a deletion is kept as unread', async () => {
  const { phone, control, list, room } = await openList();
  const answer = phone.hold('answer', DELETION);
  void list.removeRoom(room('a'));
  await phone.idle();
  control.addRoomMessage('a', 'Ben', 'new');
  await phone.idle();
  phone.hold('request', 'GET /rooms');
  answer();
  await phone.idle();
  expect(room('a')).toMatchObject({ latestMessage: { text: 'new' }, unreadCount: 1 });
  expect(await phone.app.db.getRoomMessages(userId, 'a')).toMatchObject([{ text: 'new' }]);
});

test('a page requested before a deletion restores no messages', async () => {
  const { phone, control, list, room } = await openList();
  const page = phone.hold('answer', 'GET /rooms/a/messages');
  control.addRoomMessage('a', 'Ben', 'late');
  await phone.idle();
  void list.removeRoom(room('a'));
  await phone.idle();
  const sync = phone.hold('request', 'GET /rooms');
  page();
  await phone.idle();
  expect.soft(room('a').latestMessage).toBeNull();
  sync();
  control.addRoomMessage('a', 'Ben', 'new');
  await phone.idle();
  expect(await phone.app.db.getRoomMessages(userId, 'a')).toMatchObject([{ text: 'new' }]);
});

test('a list requested before a deletion restores no message', async () => {
  const { phone, list, room } = await openList();
  const stale = phone.hold('answer', 'GET /rooms');
  list.focus();
  await phone.idle();
  void list.removeRoom(room('a'));
  await phone.idle();
  phone.hold('request', 'GET /rooms');
  stale();
  await phone.idle();
  expect(room('a')).toMatchObject({ latestMessage: null, unreadCount: 0 });
});

test('deleting a room that the user has left also deletes its messages and all unsent text in it', async () => {
  const { phone, control, list, room, order } = await openList();
  control.addRoom(control.signIn(OTHER_PHONE).user.id, { id: 'c', name: 'c' });
  control.addRoomMember('c', userId);
  control.removeRoomMember('c', control.signIn().user.name, 'left');
  await phone.idle();
  const bye = { text: 'Bye', attachments: [] };
  phone.app.saveRoomDraft(userId, 'c', { ...bye, mentionMembershipIds: [] });
  const place = { roomId: 'c', agentIdentityId: 'bo' };
  phone.app.saveChatDraft(userId, 'deleted', { ...bye, place, isOrphan: true });
  phone.hold('request', 'GET /rooms');
  void list.removeRoom(room('c'));
  expect(order()).toBe('ba');
  await phone.idle();
  expect(phone.app.hasUnsentWords(userId)).toBe(false);
  expect(await phone.app.db.getRoomMessages(userId, 'c')).toEqual([]);
});

test('a room that another device has deleted stays while it has unsent text here, and can be deleted here too', async () => {
  const { phone, control, list, room, order } = await openList();
  const { saveRoomDraft, getRoomDraft, roomAccountClient } = phone.app;
  control.changeRoom('a', { status: 'archived' });
  saveRoomDraft(userId, 'a', { text: 'Unsent', attachments: [], mentionMembershipIds: [] });
  await roomAccountClient.deleteRoomRecord('a', '2');
  await phone.pass(120_000);
  expect(order()).toBe('ba');
  phone.setOnline(false);
  const { createRoomWorkspaceData, accountRoomPorts } = phone.app;
  const workspace = createRoomWorkspaceData(accountRoomPorts(userId, 'a'));
  workspace.focus();
  await phone.idle();
  expect(workspace.getState()).toMatchObject({ loadState: 'unavailable', room: null });
  phone.setOnline(true);
  await list.removeRoom(room('a'));
  await phone.pass(60_000);
  expect([order(), getRoomDraft(userId, 'a')]).toEqual(['b', null]);
});

test.each(['active', 'archived'] as const)(
  'a refused deletion restores the %s room and keeps newer changes',
  async (status) => {
    const { phone, control, list, room, tell } = await openList();
    control.changeRoom('a', { status });
    await phone.idle();
    control.next(DELETION, REFUSE);
    const answer = phone.hold('answer', DELETION);
    void list.removeRoom(room('a'));
    control.addRoomMessage('b', 'Ben', 'new');
    await phone.idle();
    expect(list.getState().rooms.get('a')?.latestMessage).toBeFalsy();
    phone.hold('request', 'GET /rooms');
    answer();
    await phone.idle();
    expect(room('a')).toMatchObject({ latestMessage: { text: 'old a' }, unreadCount: 1 });
    expect(room('b').latestMessage?.text).toBe('new');
    expect(tell.mock.calls).toEqual([['spaces_delete_failed']]);
  },
);

test.each([
  ['togglePin', PIN],
  ['removeRoom', DELETION],
] as const)('%s shows and stores nothing once another account has signed in', async (act, call) => {
  const { phone, control, list, room, tell } = await openList();
  control.changeRoom('a', { status: 'archived' });
  await phone.idle();
  control.next(call, REFUSE);
  const answer = phone.hold('answer', call);
  void list[act](room('a'));
  await phone.idle();
  await phone.signIn(OTHER_PHONE);
  await phone.idle();
  answer();
  await phone.idle();
  expect(tell).not.toHaveBeenCalled();
  expect(phone.app.getRoomListSnapshot(userId)).toBeNull();
});

test('a new message replaces the object of its own room only', async () => {
  const { phone, control, list, room } = await openList();
  const [other, { roomIds }] = [room('a'), list.getState()];
  control.addRoomMessage('b', 'Ben', 'new');
  await phone.idle();
  expect(room('b').latestMessage?.text).toBe('new');
  expect(room('a')).toBe(other);
  expect(list.getState().roomIds).toBe(roomIds);
});

test('the preview skips notices, and asks the service only if the database has gaps', async () => {
  const { phone, control, asked } = await openList();
  const notice = control.addRoomMessage('a', 'Ben', 'Ben joined', { kind: 'system' });
  await phone.idle();
  control.clearRequests();
  expect((await phone.app.findRoomPreview(userId, 'a', notice))?.text).toBe('old a');
  expect(asked()).toEqual([]);

  control.addRoomMessage('a', 'Ben', 'missed', { silent: true });
  const next = control.addRoomMessage('a', 'Ben', 'Ben left', { kind: 'system', silent: true });
  expect((await phone.app.findRoomPreview(userId, 'a', next))?.text).toBe('missed');
});

test('a new room is opened, unless its dialog was closed before the service answered', async () => {
  const { phone, list, room } = await openList();
  const create = async (name: string) => {
    const created = phone.app.accountRoomCreationCalls.createRoom(name);
    await phone.idle();
    return created;
  };
  list.setCreating(true);
  const awaited = await create('awaited');
  list.handleCreated(awaited, true);
  expect(list.openRoom).toHaveBeenCalledExactlyOnceWith(awaited.id);

  const late = await create('late');
  list.setCreating(true);
  list.handleCreated(late, false);
  expect(list.getState().creating).toBe(true);
  expect(room(late.id).name).toBe('late');
  expect(list.openRoom).toHaveBeenCalledOnce();
});

test('an empty list shows only once the service has confirmed it, and can be reloaded', async () => {
  const { phone, control } = await startWorld({ manualClock: true });
  control.addRoom(userId, { id: 'a', name: 'a' });
  control.next('GET /rooms', { type: 'refuse', status: 503 }, Number.POSITIVE_INFINITY);
  const answer = phone.hold('answer', 'GET /rooms');
  await phone.signIn();
  await phone.idle();
  const list = phone.app.createRoomList(userId, { tell() {}, openRoom() {} });
  list.start();
  const shown = () => [list.getState().answer, ...list.getState().roomIds];
  expect(shown()).toEqual(['awaited']);
  answer();
  await phone.idle();
  expect(shown()).toEqual(['failed']);

  control.clearFaults();
  void phone.app.accountRuntime.reloadLists();
  expect(shown()).toEqual(['awaited']);
  await phone.idle();
  expect(shown()).toEqual(['answered', 'a']);
});

test('a room read on another device soon shows as read here, without an event', async () => {
  const { phone, list, room } = await openList();
  expect(room('a').unreadCount).toBe(1);
  const leave = list.focus();
  await phone.idle();
  await phone.app.roomAccountClient.updateReadState('a', room('a').lastSequence);
  expect(room('a').unreadCount).toBe(1);
  await phone.pass(10_000);
  expect([room('a').unreadCount, room('b').unreadCount]).toEqual([0, 1]);
  leave();
});
