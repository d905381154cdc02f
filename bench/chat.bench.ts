import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { longAnswer } from '@/chat-page/recorded/long';
import { at, phoneApp } from '../e2e/app';
import { chatFrame } from '../e2e/chatGallery';
import { addTalk, CONSENTED, say, transcript } from '../e2e/conversation';
import { HOME } from '../local-service/server';
import { type Measurement, median, report } from './report';

const openApp = phoneApp();
const TURNS = 7;

/** Gives the moment of the press, on a clock that the app and its page share. */
const press = (page: Page, testID: string) =>
  at(page, testID).evaluate((control: HTMLElement) => {
    const now = performance.timeOrigin + performance.now();
    control.click();
    return now;
  });

async function timeOpening(page: Page): Promise<number> {
  await page.waitForTimeout(500);
  const pressedAt = await press(page, 'session-row-talk');
  await page.waitForTimeout(800);
  await transcript(page).getByText('Answer 500').waitFor();
  const paintedAt = await (await chatFrame(page)).evaluate(() => {
    const [paint] = performance.getEntriesByName('first-contentful-paint');
    return performance.timeOrigin + (paint?.startTime ?? Number.NaN);
  });
  await at(page, 'chat-back-btn').click();
  return paintedAt - pressedAt;
}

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

/** From each key going down to the frame that shows its character, and what the page was told. */
async function timeTyping(page: Page) {
  await at(page, 'chat-input').click();
  const noted = await page.evaluateHandle(() => {
    const noted = { times: [] as number[], commands: 0 };
    let isTyping = false;
    const post = MessagePort.prototype.postMessage;
    MessagePort.prototype.postMessage = function (this: MessagePort, ...parts: [never]) {
      if (isTyping && Reflect.has(Object(parts[0]), 'text')) noted.commands += 1;
      post.apply(this, parts);
    };
    addEventListener('beforeinput', () => {
      isTyping = true;
    });
    // React has drawn what an input changes before the event reaches the window.
    addEventListener('input', () =>
      queueMicrotask(() => {
        isTyping = false;
      }),
    );
    const painted = (began: number) =>
      requestAnimationFrame(() => setTimeout(() => noted.times.push(performance.now() - began)));
    addEventListener('keydown', ({ timeStamp }) => painted(timeStamp), true);
    return noted;
  });
  await page.keyboard.type('typing while the reply streams in', { delay: 60 });
  return noted.jsonValue();
}

test('a chat with 500 turns', async () => {
  const { page, control } = await openApp({
    path: `/project?machineId=${HOME.machineId}&workDir=/code/atlas`,
    signedIn: true,
    demo: true,
    stored: CONSENTED,
    arrange: (control) => addTalk(control, 500),
  });

  // A session is listed once its conversation is on the phone.
  await at(page, 'session-row-talk').waitFor({ timeout: 60_000 });
  const openings: number[] = [];
  for (let turn = 0; turn < TURNS; turn++) openings.push(await timeOpening(page));

  await at(page, 'session-row-talk').click();
  const sends: number[] = [];
  for (let turn = 0; turn < TURNS; turn++) {
    control.scriptReply(HOME.machineId, [{ do: 'say', text: `Reply ${turn}` }]);
    sends.push(await timeSending(page, `Message ${turn}`));
    await transcript(page).getByText(`Reply ${turn}`).waitFor();
    await at(page, 'chat-send').waitFor();
  }

  control.scriptReply(HOME.machineId, [{ do: 'say', text: longAnswer(30_000) }]);
  await say(page, 'A long answer, please');
  await page.waitForTimeout(1000);
  const { times, commands } = await timeTyping(page);

  const within = (what: string, values: number[], aim: number): Measurement => ({
    what,
    result: `${median(values).toFixed(0)} ms, at worst ${Math.max(...values).toFixed(0)} ms`,
    aim: `under ${aim} ms`,
    reached: median(values) < aim,
  });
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
