import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const MINUTE = 60_000;

/** A phone with an open room. */
async function start(behindMs = 0) {
  const { phone, control } = await startWorld({ manualClock: true });
  control.addRoom(userId, { id: 'r', name: 'Plans' });
  phone.clock.putBack(behindMs);
  await phone.signIn();
  await phone.idle();
  const { composer } = phone.app.openRoom(userId, 'r');
  await phone.idle();
  return { phone, control, composer };
}

test.each([
  ['five minutes ahead', -5 * MINUTE],
  ['a day ahead', -1440 * MINUTE],
  ['a day behind', 1440 * MINUTE],
])(
  "a message whose answers are lost counts as sent if the phone's clock is %s",
  async (_, behind) => {
    const { phone, composer } = await start(behind);
    phone.disturb = ({ kind, name }) =>
      kind === 'received' || (kind === 'answer' && name === 'POST /rooms/r/messages')
        ? 'drop'
        : 'pass';
    composer.change('Hi');
    void composer.submit();
    await phone.pass(2 * MINUTE);
    expect(composer.getState()).toMatchObject({ text: '', notice: null });
  },
);

test('messages that were being sent when the phone fell asleep for days are not sent when it wakes up', async () => {
  const { phone, control, composer } = await start();
  phone.disturb = ({ name }) => (name === 'POST /rooms/r/messages' ? 'drop' : 'pass');
  for (const text of ['Lunch?', 'I am at the door']) {
    composer.change(text);
    await composer.submit();
  }
  await phone.pass(500);
  phone.clock.sleep(3 * 1440 * MINUTE);
  phone.disturb = () => 'pass';
  await phone.pass(MINUTE);
  expect(control.roomMessages('r')).toEqual([]);
  expect(composer.getState()).toMatchObject({
    text: 'Lunch?\nI am at the door',
    notice: 'failed',
  });
});
