import type { Page } from 'playwright-core';
import { at } from '../e2e/support/app';
import { chatFrame } from '../e2e/support/chatGallery';
import { transcript } from '../e2e/support/conversation';
import { type Measurement, median } from './report';

/** Presses a control, and returns the time on a clock that the app and the conversation's page share. */
export const press = (page: Page, testID: string) =>
  at(page, testID).evaluate((control: HTMLElement) => {
    const now = performance.timeOrigin + performance.now();
    control.click();
    return now;
  });

/** The time from pressing the session "talk" until its page has painted one of its 500 turns. */
export async function timeOpening(page: Page): Promise<number> {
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

/**
 * The times from each key press to the frame with its character, and the number of commands that the
 * conversation's page got meanwhile.
 */
export async function timeTyping(page: Page) {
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
    // React draws the change before the event reaches the window. What is sent later was not caused by the
    // key press.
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

export const within = (what: string, values: number[], aim: number): Measurement => ({
  what,
  result: `${median(values).toFixed(0)} ms, at worst ${Math.max(...values).toFixed(0)} ms`,
  aim: `under ${aim} ms`,
  reached: median(values) < aim,
});
