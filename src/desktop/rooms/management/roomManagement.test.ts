/*
 * Tests the room management against a simulated service, from the first read to the confirmation
 * dialogs. `open` starts the service, signs in the owner or Ben and waits for the first read.
 * After that, `control` plays the service and the other devices: it refuses calls, loses answers
 * or changes the room behind the management's back. The tests then compare the returned value, the
 * state and the requests that were sent. The drawn dialogs are shared by all tests, so a test that
 * causes one empties the stack.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { NO_OPEN_WORK } from '@/chat/ending/conversationEnd';
import { i18n } from '@/i18n/setup';
import type { RoomMember } from '@/model/room/room';
import { publishRoomReplicaRevision } from '@/model/room/roomEvents';
import { drawnDialogs } from '@/platform/dialogs/drawnDialogs';
import {
  BEN,
  holdAnswer,
  REFUSED,
  serviceUrl,
  startRoom,
} from '@/rooms/settings/testing/startRoom';
import { applyConfirmed, describeConfirmation } from './dialogs/confirmation';
import { createRoomManagement } from './roomManagement';

/** Long enough for a busy test machine. */
const LONG_TIMEOUT = { timeout: 20_000 };

// The call is wrapped in a function because Vitest moves the mock above the imports. The address
// is therefore asked for only when a request needs it.
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serviceUrl() }));

/** Opens a room in which Ben is a member. The owner or Ben is signed in. */
async function open(as: 'owner' | 'Ben' = 'owner') {
  // Sign-in comes before the management is created, because the account's ID is fixed for its
  // whole life.
  const world = await startRoom();
  const accountId = as === 'owner' ? world.ownerId : await world.signIn(BEN);
  const client = {
    ...world.ports,
    updateRoom: vi.fn(world.ports.updateRoom),
    // The management passes only the room's ID, so the second argument of the port is filled in
    // here.
    deleteRoomRecord: (roomId: string) => world.ports.deleteRoomRecord(roomId, '9'),
  };
  // Tests switch this to false to act as if the account had changed while something was running.
  const isSignedIn = vi.fn(() => true);
  const room = createRoomManagement({ accountId, roomId: 'r', client, isSignedIn });
  room.start();
  onTestFinished(room.stop);
  const settled = () => vi.waitFor(() => expect(room.getState().loading).toBe(false), LONG_TIMEOUT);
  await settled();
  // Forgets the requests of the first read, so that tests count only what they cause themselves.
  world.control.clearRequests();
  // The owner comes first in the list and Ben second.
  const ben = world.control.roomMembers('r')[1] as RoomMember;
  return { ...world, client, room, isSignedIn, settled, ben };
}

// Ben passes the local check for renaming, so the refusal really comes from the service.
test('if the service refuses to let a member rename the room, the room stays as it is', async () => {
  const { room, client, settled } = await open('Ben');
  expect(await room.rename('Mine')).toBe(false);
  const failure = 'failure_forbidden';
  expect(room.getState()).toMatchObject({ room: { name: 'Atlas' }, busy: null, failure });

  // Events of the room do not clear the failure, because the person may not have read it yet.
  publishRoomReplicaRevision('r', ['members']);
  await settled();
  expect(room.getState().failure).toBe(failure);
  // One call shows that the name was sent once and not tried again after the refusal or the event.
  expect(client.updateRoom).toHaveBeenCalledOnce();
});

test('a change that fails after the page has closed is told, unless another account is signed in', async () => {
  const { room, control, isSignedIn } = await open();
  // Both passes fail in the same way, but only the first may add a dialog. The stack is compared
  // after both and has to hold exactly one.
  for (const isSame of [true, false]) {
    control.next('PATCH *', REFUSED);
    room.start();
    const changing = room.setJoinPolicy('closed');
    // The change has already begun here, because `setJoinPolicy` was called but not awaited.
    // Stopping must not swallow its failure.
    room.stop();
    isSignedIn.mockReturnValue(isSame);
    await changing;
  }
  const message = i18n.t('spaces_manage_action_failed');
  expect(drawnDialogs.getState().stack).toMatchObject([{ title: 'Atlas', message }]);
  drawnDialogs.setState({ stack: [] });
});

// With true, a reload removes the request from the state before the person confirms. With false,
// it is still listed, and only the service's answer reveals that it was approved. The result is
// the same.
test.each([
  ['before the person confirms', true],
  ['without the desktop knowing it yet', false],
])(
  'if the phone lets somebody in %s, the desktop says that the request can no longer be rejected',
  async (_, isKnown) => {
    const { room, control, apply } = await open();
    const request = apply('1');
    await room.reload();
    control.approveJoinRequests('r');
    if (isKnown) await room.reload();
    // The result is 'done' and not 'retry', because rejecting again could not succeed either.
    expect(await applyConfirmed(room, { kind: 'review', request, decision: 'reject' })).toBe(
      'done',
    );
    expect(room.getState()).toMatchObject({ requests: [], busy: null, failure: null });
    const text = i18n.t('spaces_request_already_joined');
    expect(drawnDialogs.getState().stack).toMatchObject([{ message: text }]);
    drawnDialogs.setState({ stack: [] });
  },
);

// Each row names the call to disturb, who is signed in and the action that sends the call. The
// limit 0 is a valid choice, unlike the 6 in a later test.
test.each([
  ['DELETE */members/*', 'owner', ({ room, ben }) => room.removeMember(ben.id)],
  ['PATCH /rooms/r', 'owner', ({ room }) => room.rename('New')],
  ['PATCH /rooms/r', 'owner', ({ room }) => room.setAgentLimit(0)],
  ['DELETE /rooms/r', 'owner', ({ room }) => room.dissolve()],
  ['POST /rooms/r/leave', 'Ben', ({ room }) => room.leave()],
] satisfies [string, 'owner' | 'Ben', (world: Awaited<ReturnType<typeof open>>) => unknown][])(
  '%s succeeds even if its answer is lost, and fails if the service refuses',
  async (call, as, act) => {
    const world = await open(as);
    const { room, control } = world;
    // Applies to the next matching request only. The same action can therefore run again below, in
    // a room that the refusal left unchanged.
    control.next(call, REFUSED);
    expect(await act(world)).toBe(false);
    expect(room.getState()).toMatchObject({
      busy: null,
      failure: 'spaces_manage_action_failed',
    });
    // The service carries out the call but its answer never arrives. The management still has to
    // find out that the change was made, and clear the failure of the first attempt.
    control.next(call, { type: 'loseAnswer' });
    expect(await act(world)).toBe(true);
    expect(room.getState()).toMatchObject({ busy: null, failure: null });
  },
);

test.each([
  ['dissolve', 'owner'],
  ['leave', 'Ben'],
] as const)(
  'to %s the room deletes the scheduled tasks of an agent that was added meanwhile',
  async (exit, as) => {
    const { room, control, ownerId } = await open(as);
    const accountId = as === 'owner' ? ownerId : 'ben';
    const seed = { displayName: 'Scout', machineId: '', runtimeAdapter: 'claude', workDir: '~' };
    // The agent is added after the first read and without a reload, so the management's own member
    // list does not contain it. The count of 1 below requires a fresh read.
    control.addAgent(accountId, seed, 'scout');
    const sessionId = control.addAgentToRoom(accountId, 'scout', 'r', 'auto_follow');
    control.addSchedule({ sessionId, prompt: 'Report' });
    expect(await room.readOpenWork()).toMatchObject({ schedules: 1 });
    expect(await room[exit]()).toBe(true);
    // Polled, so that the deletion may also end after the exit has returned.
    await expect.poll(control.activeSchedules, LONG_TIMEOUT).toEqual([]);
  },
);

test('removing a member who has left meanwhile is obsolete', async () => {
  const { room, control, ben } = await open();
  const remove = { kind: 'remove', roomName: 'Atlas', member: ben } as const;
  // Ben is still a member at this point, so the refusal is a real failure and trying again makes
  // sense.
  control.next('DELETE */members/*', REFUSED);
  expect(await applyConfirmed(room, remove)).toBe('retry');
  control.removeRoomMember('r', 'Ben', 'left');
  await room.reload();
  expect(await applyConfirmed(room, remove)).toBe('obsolete');
});

test('if the owner has lost their rights, a confirmed change fails, unless there is nothing left to change', async () => {
  const { room, control, ben, apply } = await open();
  const request = apply('1');
  const [owner] = control.roomMembers('r');
  // Changes the service's record in place. The management learns of it through the reload.
  if (owner) owner.role = 'member';
  await room.reload();
  // Drops the requests of the reload, so that the check for DELETE covers only the actions below.
  control.clearRequests();
  for (const action of [
    { kind: 'remove', roomName: 'Atlas', member: ben },
    { kind: 'dissolve', roomName: 'Atlas', openWork: NO_OPEN_WORK },
    { kind: 'review', request, decision: 'approve' },
  ] as const) {
    expect(await applyConfirmed(room, action)).toBe('retry');
    expect(room.getState().failure).toBe('failure_forbidden');
  }
  // The lost rights were noticed before anything was sent.
  expect(control.requests('DELETE *')).toEqual([]);
  // The rights are still missing, but the goal is already reached, which counts for more: the
  // answer changes from 'retry' to 'obsolete'.
  control.removeRoomMember('r', 'Ben', 'left');
  await room.reload();
  expect(await applyConfirmed(room, { kind: 'remove', roomName: 'Atlas', member: ben })).toBe(
    'obsolete',
  );
  // An archived room has nothing left to dissolve, so the same action that gave 'retry' above is
  // now obsolete.
  control.changeRoom('r', { status: 'archived' });
  await room.reload();
  const dissolve = { kind: 'dissolve', roomName: 'Atlas', openWork: NO_OPEN_WORK } as const;
  expect(await applyConfirmed(room, dissolve)).toBe('obsolete');
});

test('the data of a forbidden room is removed, and is shown again when access is restored', async () => {
  const { room, control } = await open();
  control.forbidRoom('r');
  expect(await room.rename('New')).toBe(false);
  // The refused change also removes what was already loaded, not only the name that was to be
  // changed.
  expect(room.getState()).toMatchObject({ room: null, members: [], failure: 'unavailable' });
  control.forbidRoom('r', false);
  // Clearing failures skips 'unavailable', so it disappears only because this read succeeds.
  await room.reload();
  expect(room.getState()).toMatchObject({ room: { name: 'Atlas' }, failure: null });
});

test('the answer of a read that began before a change is ignored, and no second change can begin', async () => {
  const { room, client, control } = await open();
  const before = holdAnswer(client, 'listMembers');
  const reading = room.reload();
  // The read now has its answer, with the old name, but has not received it. The change begins in
  // between.
  await before.given;
  const change = holdAnswer(client, 'updateRoom');
  const renaming = room.rename('New');
  await change.given;
  before.release();
  await reading;
  // Still 'rename', so the end of the old read did not end the change.
  expect(room.getState()).toMatchObject({ room: { name: 'Atlas' }, busy: 'rename' });
  // The limit 3 is refused because the renaming is still running, not because of the number.
  expect(await room.setAgentLimit(3)).toBe(false);

  control.clearRequests();
  // Events during a change must not start reads, whose answers might predate the change.
  for (let revision = 0; revision < 10; revision++) publishRoomReplicaRevision('r', ['members']);
  expect(control.requests('GET /rooms/*')).toEqual([]);
  change.release();
  expect(await renaming).toBe(true);
  expect(room.getState()).toMatchObject({ room: { name: 'New' }, busy: null });
});

test('ten revisions during one read cause one more read', async () => {
  const { room, client, control, settled } = await open();
  const held = holdAnswer(client, 'listMembers');
  void room.reload();
  await held.given;
  // Null names no particular room, and this room has to read again nevertheless.
  for (let revision = 0; revision < 10; revision++) publishRoomReplicaRevision(null, ['inventory']);
  held.release();
  await settled();
  // The held read is the first request, and one more stands for all ten revisions. The count is
  // checked again after settling, to catch a third.
  await vi.waitFor(
    () => expect(control.requests('GET /rooms/*/members')).toHaveLength(2),
    LONG_TIMEOUT,
  );
  await settled();
  expect(control.requests('GET /rooms/*/members')).toHaveLength(2);
});

test('a link stays visible while it is loaded again, and if that fails, until it is reset; a refused reset shows it again', async () => {
  const { room, control } = await open();
  // Otherwise, the page would say that the link could not be loaded, before it has tried.
  expect(room.getState().inviting).toBe(true);
  await room.loadInvite();
  expect(room.getState().inviting).toBe(false);
  const { invite } = room.getState();
  expect(invite?.url).toContain('?invite=');
  await room.reload();
  // The failed load must leave the link from before in place.
  control.next('GET /rooms/*/invite-link', REFUSED);
  await room.loadInvite();
  expect(room.getState().invite).toEqual(invite);
  expect(await room.resetInvite()).toBe(true);
  expect(room.getState().invite?.url).not.toBe(invite?.url);
  // The link is dropped before the reset is sent, and loaded again in the background after the
  // refusal. That is why the next check waits.
  control.next('POST /rooms/*/invite-link/reset', REFUSED);
  expect(await room.resetInvite()).toBe(false);
  await vi.waitFor(() => expect(room.getState().invite).not.toBeNull());
  // A closed room has no link, so the one just loaded has to go.
  await room.setJoinPolicy('closed');
  expect(room.getState().invite).toBeNull();
});

test('a member who is not the owner can only rename and leave the room', async () => {
  const { room, control, ben, apply } = await open('Ben');
  // All six start without waiting for each other. None may reach the service, which the empty list
  // of requests confirms.
  const refused = [
    room.setJoinPolicy('closed'),
    room.setAgentLimit(2),
    room.resetInvite(),
    room.removeMember(ben.id),
    room.review(apply('1'), 'approve'),
    room.dissolve(),
  ];
  expect(await Promise.all(refused)).toEqual(refused.map(() => false));
  expect(control.requests()).toEqual([]);
  expect(await room.leave()).toBe(true);
});

test('an owner can neither leave nor be removed, nor set an invalid limit', async () => {
  const { room, control } = await open();
  const [owner] = control.roomMembers('r');
  // Three different rules refuse here: the right to leave, whether the member can be removed, and
  // the list of allowed limits.
  const refused = [room.leave(), room.removeMember(owner?.id ?? ''), room.setAgentLimit(6)];
  expect(await Promise.all(refused)).toEqual([false, false, false]);
  expect(control.requests()).toEqual([]);
});

test('a change that ends after the account has changed is not shown', async () => {
  const { room, client, isSignedIn } = await open();
  const change = holdAnswer(client, 'updateRoom');
  const renaming = room.rename('New');
  await change.given;
  isSignedIn.mockReturnValue(false);
  change.release();
  // The service has taken the new name, but the result belongs to an account that is no longer
  // signed in. It is reported as not made, and the state keeps the old name.
  expect(await renaming).toBe(false);
  expect(room.getState().room?.name).toBe('Atlas');
  expect(await room.rename('Newer')).toBe(false);
});

// The ampersand shows that names reach the dialog without being escaped as HTML. The running task
// and the single schedule each add a line to the question.
test.each([
  [
    {
      kind: 'remove',
      roomName: 'R&D',
      member: { principalType: 'agent', displayAlias: 'Scout' } as RoomMember,
    },
    ['Confirm remove', 'R&D\n\nRemove “Scout” from this group?'],
  ],
  [
    { kind: 'leave', roomName: 'R&D', openWork: { isRunning: true, schedules: 1 } },
    [
      'Leave “R&D”?',
      expect.stringMatching(/^You and your Agents.*\nRunning tasks .*\n1 scheduled task .*$/),
    ],
  ],
] as const)('the confirmation dialog for %j', (action, words) => {
  // Fixed to English, so the expected words do not depend on the language set elsewhere.
  const { title, body } = describeConfirmation(i18n.getFixedT('en'), action);
  expect([title, body]).toEqual(words);
});
