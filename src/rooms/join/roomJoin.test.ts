/*
 * Drives the model of an invitation against a simulated service, whose answers `control` can
 * refuse and whose requests it records. Each test sets up a room with `invitedTo`, loads the
 * model, tries to join, and then looks at the step of the view or at the requests that were sent.
 * Loading has to come first, because `join` does nothing until the view is at "form".
 */
import { expect, onTestFinished, test } from 'vitest';
import type { RoomJoinPolicy } from '@/model/room/room';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const OWNER_PHONE = '+8613900139000';
const EXCHANGE = 'POST /room-invites/native/exchange';
const JOIN = 'POST /room-invites/native/join';

/**
 * Adds room "r" under another account, signs the phone's user in and creates the model without
 * loading it. `step` and `joins` are functions, so that they read the state at the time of the
 * call.
 */
async function invitedTo(joinPolicy: RoomJoinPolicy) {
  const { phone, control } = await startWorld({ manualClock: true });
  control.addRoom(control.signIn(OWNER_PHONE).user.id, { id: 'r', name: 'Plans', joinPolicy });
  await phone.signIn();
  await phone.idle();
  const invitation = { roomId: 'r', token: control.roomInviteToken('r') };
  const model = phone.app.createRoomJoin(invitation, phone.app.roomInvitationClient);
  const step = () => model.getState().view.step;
  const joins = () => control.requests(JOIN).map(({ body }) => body);
  return { phone, control, model, step, joins };
}

const joinHandle = expect.any(String);

// A closed room still shows its form, but `mayJoin` is false for it, so no request is expected.
test.each([
  ['open', 'joined', [{ joinHandle }]],
  ['approval', 'pending', [{ joinHandle, message: 'Hi' }]],
  ['closed', 'form', []],
] as const)(
  'joining a room that is "%s" ends at "%s", even after reloading',
  async (policy, end, sent) => {
    const { model, step, joins } = await invitedTo(policy);
    await model.load();
    model.setNote(' Hi\n');
    // The first call sets `joining` before it waits for anything. The second call sees that and
    // returns, so only one request is sent.
    await Promise.all([model.join(), model.join()]);
    expect([step(), joins()]).toEqual([end, sent]);
    await model.load();
    expect(step()).toBe(end);
  },
);

// The earlier membership and the draft leave the room in the list before the person asks to join.
// That old entry must not count as an approval, so the step has to stay "pending" until the
// request is approved.
test('a person who waits for approval enters the room once approved, also if the list still has it for their unsent text', async () => {
  const { phone, control, model, step } = await invitedTo('approval');
  onTestFinished(model.stop);
  control.addRoomMember('r', userId);
  await phone.idle();
  const unsent = { text: 'Unsent', attachments: [], mentionMembershipIds: [] };
  phone.app.saveRoomDraft(userId, 'r', unsent);
  control.removeRoomMember('r', control.signIn().user.name);
  control.clearRoomHistory('r', userId);
  await phone.pass(60_000);
  expect(phone.app.getRoomListSnapshot(userId)?.rooms).toMatchObject([{ id: 'r' }]);
  // Only `start` subscribes to the list of rooms. After a mere `load`, the approval would not
  // change the view.
  await model.start();
  model.setNote('Hi');
  await model.join();
  await phone.idle();
  expect(step()).toBe('pending');
  control.approveJoinRequests('r');
  await phone.idle();
  expect(model.getState().view).toEqual({ step: 'joined', roomId: 'r' });
});

test('a blank note is not sent', async () => {
  const { model, joins } = await invitedTo('approval');
  await model.load();
  // U+3000 is the ideographic space. `trim` removes it like other blanks, so the note counts as
  // empty.
  model.setNote('\u3000\n');
  await model.join();
  expect(joins()).toEqual([]);
});

test.each([
  [410, 'unavailable', 'unavailable'],
  [429, 'unanswered', 'form'],
  [503, 'unanswered', 'form'],
])(
  'after the status %i, the exchange of the invitation ends at "%s" and the join at "%s"',
  async (status, afterExchange, afterJoin) => {
    const { phone, control, model, step } = await invitedTo('open');
    control.next('POST /room-invites/*', { type: 'refuse', status });
    await model.load();
    expect(step()).toBe(afterExchange);
    await model.load();
    // One refusal would not be enough for 410: after a denied join, the invitation is exchanged
    // again, and the step is "unavailable" only if that is denied too. The pattern matches both
    // requests.
    control.next('POST /room-invites/*', { type: 'refuse', status }, 3);
    void model.join();
    await phone.pass(10_000);
    expect(step()).toBe(afterJoin);
  },
);

test.each([
  ['never arrived', { type: 'refuse', status: 502 }],
  ['had a handle that was too old', { type: 'refuse', status: 410 }],
] as const)('after a failed request that %s, a retry succeeds', async (_, fault) => {
  const { phone, control, model, step } = await invitedTo('approval');
  await model.load();
  model.setNote('Hi');
  // After the 502, the handle is already used up, so the retry first exchanges the invitation.
  // After the 410, the failed join itself exchanges it and gets a new handle. In both cases the
  // form stays, with its note.
  control.next(JOIN, fault);
  await model.join();
  expect(model.getState()).toMatchObject({
    failure: 'spaces_manage_action_failed',
    joining: false,
    note: 'Hi',
  });
  await model.join();
  await phone.idle();
  expect(step()).toBe('pending');
  expect(phone.app.getRoomListSnapshot(HOME.userId)?.pendingRequests).toHaveLength(1);
});

test('a retry is not sent after another account has signed in', async () => {
  const { phone, control, model, step, joins } = await invitedTo('open');
  await model.load();
  control.next(JOIN, { type: 'refuse', status: 502 });
  await model.join();
  // The failed join has cleared the handle, so the retry starts with an exchange. Holding back its
  // answer leaves time to switch accounts. Then `isWanted` is false and the second join request is
  // not sent, so the count stays 1.
  const answer = phone.hold('answer', EXCHANGE);
  void model.join();
  await phone.idle();
  await phone.signIn('+8613700137000');
  answer();
  await phone.idle();
  expect([step(), joins().length]).toEqual(['form', 1]);
});
