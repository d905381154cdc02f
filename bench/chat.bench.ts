import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { longAnswer } from '@/chat-page/recorded/long';
import { at, phoneApp } from '../e2e/support/app';
import { chatFrame } from '../e2e/support/chatGallery';
import { addTalk, CONSENTED, say, transcript } from '../e2e/support/conversation';
import { HOME } from '../local-service/server';
import { press, timeOpening, timeTyping, within } from './chatTimes';
import { report } from './report';

const openApp = phoneApp();
const ROUNDS = 7;

async function timeSending(page: Page, text: string): Promise<number> {
  await at(page, 'chat-input').fill(text);
  await page.waitForTimeout(500);
  const shown = (await chatFrame(page)).evaluate(
    (text) =>
      new Promise<number>((resolve) => {
        const rows = new MutationObserver(() => {
          if (!document.body.querySelector('.chat-virtual-window')?.textContent?.includes(text)) {
            return;
          }
          rows.disconnect();
          setTimeout(() => resolve(performance.timeOrigin + performance.now()));
        });
        rows.observe(document.body, { childList: true, subtree: true });
      }),
    text,
  );
  await page.waitForTimeout(50);
  const pressedAt = await press(page, 'chat-send');
  return (await shown) - pressedAt;
}

test('a chat with 500 turns', async () => {
  const { page, control } = await openApp({
    path: `/project?machineId=${HOME.machineId}&workDir=/code/atlas`,
    signedIn: true,
    demo: true,
    stored: CONSENTED,
    arrange: (control) => addTalk(control, 500),
  });

  // The list shows the session only after the phone has stored the conversation, which may take long.
  await at(page, 'session-row-talk').waitFor({ timeout: 60_000 });
  const openings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) openings.push(await timeOpening(page));

  await at(page, 'session-row-talk').click();
  const sends: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    control.scriptReply(HOME.machineId, [{ do: 'say', text: `Reply ${round}` }]);
    sends.push(await timeSending(page, `Message ${round}`));
    await transcript(page).getByText(`Reply ${round}`).waitFor();
    await at(page, 'chat-send').waitFor();
  }

  control.scriptReply(HOME.machineId, [{ do: 'say', text: longAnswer(30_000) }]);
  await say(page, 'A long answer, please');
  await page.waitForTimeout(1000);
  const { times, commands } = await timeTyping(page);

  report('A chat with 500 turns stored', [
    within('From opening to the first painted message', openings, 250),
    within('From the press on send to its row', sends, 100),
    within('A key press while a reply streams', times, 50),
    {
      what: 'Commands to the page that key presses caused',
      result: `${commands}`,
      aim: 'none',
      reached: commands === 0,
    },
  ]);
});
