/*
 * Runs the room creation form against a simulated service and checks what it sends, what it shows
 * and whom it tells. `openForm` prepares the service, signs a person in and returns the started
 * form with two spies. The tests then queue refusals, lose or hold answers with `control` and
 * `phone`, and submit. Queued answers must be set before the submit they are meant for.
 */
import { expect, test, vi } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import type { Control } from '../../../local-service/control';

const NEWCOMER = '+8613700137000';
const [RENAME, CREATE] = ['PATCH /auth/me', 'POST /rooms'];

/**
 * `prepare` runs before the sign-in, so what it arranges already applies to the requests that the
 * sign-in causes.
 */
async function openForm(name: string, prepare?: (control: Control, userId: string) => void) {
  const { phone, control } = await startWorld({ manualClock: true });
  const { id } = control.addAccount(NEWCOMER, { name });
  prepare?.(control, id);
  await phone.signIn(NEWCOMER);
  await phone.idle();
  const onCreated = vi.fn();
  const tellFailure = vi.fn();
  const form = phone.app.createRoomCreation(
    phone.app.accountRoomCreationCalls,
    onCreated,
    tellFailure,
  );
  form.start();
  // The ideographic space and the plain space around the name have to be trimmed, since `plans`
  // expects just "Plans".
  form.setName('\u3000Plans ');
  // The bodies of both kinds of request in the order in which they were sent, so one comparison
  // shows order and number.
  const sent = () =>
    control
      .requests()
      .filter(({ name }) => name === RENAME || name === CREATE)
      .map(({ body }) => body);
  return { phone, control, form, onCreated, tellFailure, sent };
}

const plans = { name: 'Plans', visibility: 'private', joinPolicy: 'open' };

test('a person without a nickname has to enter one first, and only once', async () => {
  const { control, form, onCreated, sent } = await openForm('');
  form.setNickname(' ');
  await form.submit();
  expect(form.getState().error).toBe('nickname_required');

  form.setNickname(' Ann ');
  control.next(RENAME, { type: 'refuse', status: 500 });
  await form.submit();
  expect(form.getState().error).toBe('profile_update_failed');
  control.next(CREATE, { type: 'refuse', status: 500 });
  await form.submit();
  expect(form.getState()).toMatchObject({ error: 'room_create_failed', nicknameRequired: false });
  // Both calls start before either is answered. The second has to see `submitting` and send
  // nothing.
  await Promise.all([form.submit(), form.submit()]);
  // The blank nickname sent nothing. The refused rename was repeated, but after it succeeded the
  // retries of the creation sent no third one.
  expect(sent()).toEqual([{ name: 'Ann' }, { name: 'Ann' }, plans, plans]);
  expect(onCreated).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ name: 'Plans' }),
    true,
  );

  // `submit` takes the form's state at once, but `stop` runs before the answer, so the second call
  // of `onCreated` gets false.
  const late = form.submit();
  form.stop();
  await late;
  expect(onCreated.mock.calls[1]?.[1]).toBe(false);
});

test('after a failure, an older room with the same name is not mistaken for the new one', async () => {
  const { control, form, onCreated } = await openForm('Ann', (control, userId) => {
    control.addRoom(userId, { id: 'old', name: 'Plans' });
    control.next('GET /rooms', { type: 'refuse', status: 503 });
  });
  control.next(CREATE, { type: 'refuse', status: 503 });
  await form.submit();
  expect(form.getState().error).toBe('room_create_failed');
  expect(onCreated).not.toHaveBeenCalled();
});

test('while it is unknown whether the room was created, neither the form nor an alert after its end says that this failed', async () => {
  const { phone, control, form, tellFailure } = await openForm('Ann');
  control.next(CREATE, { type: 'loseAnswer' });
  // The list of rooms is dropped once a creation was sent, so the app can't find out there whether
  // the room exists.
  phone.disturb = ({ name }) =>
    name === 'GET /rooms' && control.requests(CREATE).length > 0 ? 'drop' : 'pass';
  void form.submit();
  form.stop();
  await phone.pass(70_000);
  expect(tellFailure.mock.calls).toEqual([['failure_unconfirmed']]);
  expect(form.getState()).toMatchObject({ error: 'failure_unconfirmed', submitting: false });
});

test('if the service requires a nickname, the field for it appears and the room name stays', async () => {
  const { control, form, sent } = await openForm('Ann');
  // The account has the name "Ann" here. The service's refusal must bring up the field all the
  // same.
  control.next(CREATE, { type: 'refuse', status: 409, error: 'profile_name_required' });
  await form.submit();
  expect(form.getState()).toMatchObject({ nicknameRequired: true, error: 'nickname_required' });
  await form.submit();
  expect(sent()).toEqual([plans, { name: 'Ann' }, plans]);
});

test.each([
  ['closing the dialog', CREATE, 1, 1],
  ['another sign-in', CREATE, 1, 0],
  ['another sign-in', RENAME, 0, 0],
])(
  'after %s during %s, %i rooms are created and %i opened',
  async (what, call, created, opened) => {
    // Without a nickname the form sends the rename first, so an answer can be held during either
    // request.
    const { phone, control, form, onCreated } = await openForm('');
    form.setNickname('Ann');
    const answer = phone.hold('answer', call);
    void form.submit();
    await phone.idle();
    // Closing lets the creation finish and hand over its room. Another sign-in drops the result,
    // and during the rename it also prevents the creation request.
    if (what === 'closing the dialog') form.stop();
    else await phone.signIn();
    answer();
    await phone.idle();
    expect(control.requests(CREATE)).toHaveLength(created);
    expect(onCreated).toHaveBeenCalledTimes(opened);
  },
);
