/*
 * Runs account deletions against a local service with a manual clock, and checks what is left on
 * the phone. `start` prepares a signed-in phone with a draft, `disturb` drops or delays the
 * traffic of the deletion, and `outcome` sums up messages, moves to the sign-in, account and
 * draft. The cases cover deletions that succeed, fail, stay without an answer or are cut off by
 * closing the app.
 */
import { expect, test, vi } from 'vitest';
import { startWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const DELETE = 'DELETE /auth/account';
const OTHER_PHONE = '+8613900139000';
const MINUTE = 60_000;

/** A signed-in phone with a draft. `press` confirms the deletion of the account. */
async function start() {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  await phone.signIn();
  await phone.idle();
  phone.app.saveChatDraft(userId, 's1', { text: 'Dear', attachments: [] });
  const tell = vi.fn();
  const onLeft = vi.fn();
  const { deleteAccount, getState } = phone.app.createAccountDeletion(userId, { tell, onLeft });
  return {
    ...world,
    // Doesn't wait for the end, so a test can disturb the deletion or let time pass while it runs.
    press: () => void deleteAccount(),
    isDeleting: () => getState().deleting,
    // A set of the bodies sent: three attempts with the same operation id count as one operation.
    operations: () => new Set(control.requests(DELETE).map(({ body }) => JSON.stringify(body))),
    outcome: () => ({
      told: tell.mock.calls.flat(),
      left: onLeft.mock.calls.length,
      phone: phone.app.useAuthStore.getState().user?.phone,
      draft: phone.app.getChatDraft(userId, 's1')?.text,
    }),
  };
}

/**
 * No message, exactly one move to the sign-in, and neither account nor draft left.
 */
const GONE = { told: [], left: 1, phone: undefined, draft: undefined };

/** Drops or delays the first requests for the deletion, or their answers. */
function disturb({ phone }: World, kind: 'request' | 'answer', fate: 'drop' | number, times = 1) {
  let left = times;
  // `left` is counted down last in the condition, so other traffic doesn't use it up. With `times`
  // at 3, the first three matching passages meet the fate and the fourth passes; with `Infinity`
  // none does.
  phone.disturb = (passage) =>
    passage.kind === kind && passage.name === DELETE && left-- > 0 ? fate : 'pass';
}

test.each<[string, (world: World) => unknown]>([
  ['is answered', () => {}],
  ['takes longer than a request may', (world) => disturb(world, 'answer', 18_000)],
  ['has its answer lost', (world) => disturb(world, 'answer', 'drop')],
  ['does not reach the service at first', (world) => disturb(world, 'request', 'drop', 3)],
  [
    'meets a busy service',
    ({ control }) => control.next(DELETE, { type: 'refuse', status: 503 }, 3),
  ],
  [
    'signs the person out before it is answered',
    (world) => {
      // The answer needs 5000 ms and the sign-out comes after 50 ms, so the deletion is still open
      // when the person leaves.
      disturb(world, 'answer', 5000);
      setTimeout(() => void world.phone.signOut(), 50);
    },
  ],
])(
  'after a deletion that %s, the app shows the sign-in and the draft is deleted',
  async (_, arrange) => {
    const world = await start();
    const { phone, press } = world;
    arrange(world);
    press();
    // The second press must not start another deletion: the checks below expect one operation id
    // and one move to the sign-in.
    press();
    await phone.idle();
    await phone.pass(MINUTE);
    expect(world.outcome()).toEqual(GONE);
    expect([...world.operations()]).toEqual([
      expect.stringMatching(/"operationId":"[\da-f-]{36}"/),
    ]);
  },
);

test.each<[string, (world: World) => unknown]>([
  ['a refusal', ({ control }) => control.next(DELETE, { type: 'refuse', status: 409 })],
  [
    'a refusal after a lost request',
    (world) => {
      // The first request never arrives, so the 409 meets the repeated one.
      disturb(world, 'request', 'drop');
      world.control.next(DELETE, { type: 'refuse', status: 409 });
    },
  ],
  [
    'a sign-in that had expired before',
    ({ control }) => {
      // With both kinds of token invalid, the deletion can't get a new sign-in either.
      control.expireAccessTokens();
      control.revokeRefreshTokens();
    },
  ],
])(
  'after %s the deletion has failed, and the draft is kept after a sign-out',
  async (_, arrange) => {
    const world = await start();
    const { phone, press } = world;
    arrange(world);
    press();
    await phone.pass(10_000);
    // An ordinary sign-out follows, to show that a failed deletion leaves nothing behind that
    // would delete the draft later.
    await phone.signOut();
    await phone.idle();
    expect(world.outcome()).toMatchObject({ told: ['account_delete_failed'], draft: 'Dear' });
  },
);

// The minutes are added to the 65 seconds that the test has already passed, so the sign-out comes
// about 10 or 13 minutes after the press.
test.each([
  ['deletes the draft if the person is signed out soon', 9, undefined],
  ['keeps the draft when the account still exists after ten minutes', 12, 'Dear'],
])('a deletion without any answer is reported as unknown, and %s', async (_, minutes, draft) => {
  const world = await start();
  const { phone, press } = world;
  disturb(world, 'request', 'drop', Infinity);
  press();
  // At 55 seconds the deletion is still running and nothing has been told. At 65 seconds it has
  // been given up.
  await phone.pass(MINUTE - 5000);
  expect([world.isDeleting(), world.outcome().told]).toEqual([true, []]);
  await phone.pass(10_000);
  expect(world.isDeleting()).toBe(false);
  expect(world.outcome()).toMatchObject({ told: ['account_delete_unknown'], draft: 'Dear' });
  await phone.pass(minutes * MINUTE);
  await phone.signOut();
  await phone.idle();
  expect(world.outcome().draft).toBe(draft);
});

type Restart = () => Promise<void>;

test.each<[string, (phone: World['phone'], restart: Restart) => Promise<unknown>]>([
  ['the person was signed out before', (phone, restart) => phone.signOut().then(restart)],
  [
    'the person is signed out after the next start',
    async (phone, restart) => {
      // Traffic is still being dropped after this start, so the app can't learn that the account
      // is gone, and it keeps the draft. Only when traffic passes again may the draft disappear.
      await restart();
      expect(phone.app.getChatDraft(userId, 's1')?.text).toBe('Dear');
      phone.disturb = () => 'pass';
      await phone.pass(MINUTE);
    },
  ],
  ['somebody else signs in', (phone, restart) => restart().then(() => phone.signIn(OTHER_PHONE))],
])(
  'if the app is closed during a deletion, the draft is deleted after the next start: %s',
  async (_, goOn) => {
    const world = await start();
    const { phone, press } = world;
    // The service deletes the account, and from then on nothing reaches the phone.
    let isAsked = false;
    phone.disturb = ({ name }) => {
      // `isAsked` is read before it is set. So the request for the deletion still passes, and
      // everything after it, its answer included, is dropped.
      const fate = isAsked ? 'drop' : 'pass';
      isAsked ||= name === DELETE;
      return fate;
    };
    press();
    await phone.idle();
    await goOn(phone, async () => {
      await phone.launch();
      await phone.app.finishDeletion();
      await phone.idle();
    });
    await phone.idle();
    expect(world.outcome().draft).toBeUndefined();
  },
);

test('somebody who signs in during a deletion keeps their account and stays signed in', async () => {
  const world = await start();
  const { phone, press } = world;
  disturb(world, 'answer', 'drop');
  press();
  await phone.idle();
  await phone.signIn(OTHER_PHONE);
  await phone.pass(MINUTE);
  // The person who has just signed in must not be sent to the sign-in screen, so `left` is 0.
  expect(world.outcome()).toEqual({ ...GONE, left: 0, phone: OTHER_PHONE });
  expect(world.operations().size).toBe(1);
  // The lost answer must not lead to a second request, as the phone is now signed in with another
  // account.
  expect(world.control.requests(DELETE)).toHaveLength(1);
});
