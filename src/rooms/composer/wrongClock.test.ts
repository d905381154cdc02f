import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const MINUTE = 60_000;

test.each([
  ['five minutes ahead', -5 * MINUTE],
  ['a day ahead', -1440 * MINUTE],
  ['a day behind', 1440 * MINUTE],
])(
  "a message whose answers are lost counts as sent if the phone's clock is %s",
  async (_, behind) => {
    const { phone, control } = await startWorld({ manualClock: true });
    control.addRoom(userId, { id: 'r', name: 'Plans' });
    phone.clock.putBack(behind);
    await phone.signIn();
    await phone.idle();
    const { composer } = phone.app.openRoom(userId, 'r');
    await phone.idle();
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
