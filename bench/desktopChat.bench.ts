import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { longAnswer } from '@/chat-page/recorded/long';
import { at, surfaceApp } from '../e2e/support/app';
import { CONSENTED, transcript } from '../e2e/support/conversation';
import { HOME } from '../local-service/server';
import { press, timeTyping, within } from './chatTimes';
import { report } from './report';

const openApp = surfaceApp('desktop', { isMeasured: true });
const ROUNDS = 7;
const MESSAGES = 5000;

const messagesOf = (name: string) =>
  Array.from({ length: MESSAGES }, (_, index) => ({
    role: index % 2 ? ('agent' as const) : ('user' as const),
    ts: Date.now() - 3_600_000 + index,
    payload: `${name} ${index + 1}`,
  }));

/** The time from pressing a session in the sidebar to the frame with its newest message. */
async function timeSwitch(page: Page, name: string): Promise<number> {
  await page.waitForTimeout(500);
  const pressedAt = await press(page, `session-item-${name}`);
  return transcript(page)
    .getByText(`${name} ${MESSAGES}`)
    .evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return performance.timeOrigin + (paint?.startTime ?? performance.now());
    })
    .then((shownAt) => shownAt - pressedAt);
}

test('two desktop chats of 5,000 messages', async () => {
  const { page, control } = await openApp({
    path: '/chat/one',
    signedIn: true,
    stored: CONSENTED,
    arrange(control) {
      for (const id of ['one', 'two']) {
        control.addSession({ ...HOME, id, title: id, workDir: '/code/atlas' }, messagesOf(id));
      }
    },
  });
  await at(page, 'session-item-two').waitFor({ timeout: 240_000 });
  const switches: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    for (const name of ['two', 'one']) switches.push(await timeSwitch(page, name));
  }

  control.scriptReply(HOME.machineId, [{ do: 'say', text: longAnswer(30_000) }]);
  await at(page, 'chat-input').fill('A long answer, please');
  await page.keyboard.press('Enter');
  await page.waitForTimeout(1000);
  const { times } = await timeTyping(page);

  report('Two desktop chats of 5,000 messages', [
    within('From the press on a session to its newest message', switches, 200),
    within('A key press while an answer streams', times, 16),
  ]);
});
