import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { Control } from '../../local-service/control';
import { HOME } from '../../local-service/server';
import { sent } from '../support/shell';
import { phones, platforms } from './phones';

const openPhone = phones();

test.each(platforms)('%s: people and an agent talk in a group', async (platform) => {
  const phone = await openPhone(platform, { signedIn: true, demo: true, language: 'en' });
  const { control } = phone;
  await phone.press('root-tab-rooms');
  await phone.press('room-row-room_product');
  const agent = control.roomMembers('room_product').find(({ binding }) => binding);
  await phone.type('room-input', '@');
  await phone.press(`mention-member-${agent?.id}`);
  await phone.type('room-input', '@代码助手 take a look');
  await phone.press('room-send');
  (await phone.alert()).press('Allow and send');
  await phone.see(/看过了，目前没有问题/);
  expect(sent(control, 'POST /rooms/room_product/messages')).toMatchObject([
    { mentionMembershipIds: [agent?.id] },
  ]);

  control.addRoomMessage('room_product', 'Maya Lindqvist', 'Thanks!');
  await phone.see(/^Thanks!$/);
});

test.each(platforms)(
  '%s: while many people write, the visible messages move only with the finger',
  async (platform) => {
    const speak = (control: Control, n: number) =>
      control.addRoomMessage('team', 'Maya', `No. ${n} ${'and so on '.repeat((n * 7) % 40)}`);
    const phone = await openPhone(platform, {
      signedIn: true,
      language: 'en',
      url: '/room-workspace?roomId=team',
      arrange(control) {
        control.addRoom(HOME.userId, { id: 'team', name: 'Team' });
        for (let n = 1; n <= 200; n++) speak(control, n);
      },
    });
    await phone.see(/^No. 200 /);
    let n = 200;
    const speaking = setInterval(() => speak(phone.control, ++n), 100);
    onTestFinished(() => clearInterval(speaking));
    await phone.see(/^No. 205 /);

    /** The positions of the visible rows, by their text. */
    const places = () =>
      new Map(
        phone
          .find(/^No. \d+ /)
          .filter(({ frame }) => frame.y + frame.height > 0 && frame.y < 700)
          .map(({ text, frame }) => [text, frame.y]),
      );
    /** The distances by which the earlier visible rows have moved, each once. */
    const distancesFrom = (before: Map<string, number>) => {
      const now = places();
      const distances = [...before].map(([text, y]) =>
        Math.round((now.get(text) ?? Number.NaN) - y),
      );
      return [...new Set(distances.filter((distance) => !Number.isNaN(distance)))];
    };
    // The room opens with its newest fifty messages. The test scrolls until older ones are visible.
    const isPast = () => [...places().keys()].some((text) => /^No. 1[0-4]\d /.test(text));
    for (let drags = 0; !isPast(); drags++) {
      const before = places();
      await phone.drag('room-messages', 400);
      // All rows must move together, and at most as far as the finger. The first drag isn't checked: it
      // reaches the top before older messages have loaded.
      const distances = distancesFrom(before);
      if (drags > 0)
        expect(distances.filter((distance) => distance < 0 || distance > 400)).toEqual([]);
      if (drags > 0) expect(distances.length).toBeLessThan(2);
      const atRest = places();
      for (let frame = 0; frame < 10; frame++) {
        await pause(16);
        expect(distancesFrom(atRest)).toEqual([0]);
      }
    }
  },
);
