import type { Frame, Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { longAnswer } from '@/chat-page/recorded/long';
import { agent, conversation, shell, user } from '@/chat-page/recorded/messages';
import { phoneApp } from './support/app';
import { chatFrame, chatGalleryPath, show } from './support/chatGallery';
import { recordPlaces } from './support/recordPlaces';

const openApp = phoneApp();

const lines = (count: number) => Array.from({ length: count }, (_, index) => `${index}`).join('\n');

const distance = (chat: Frame) =>
  chat
    .locator('#scroll-root')
    .evaluate((root) => root.scrollHeight - root.clientHeight - root.scrollTop);

const pause = (chat: Frame, ms: number) =>
  chat.evaluate((wait) => new Promise((resolve) => setTimeout(resolve, wait)), ms);

async function press(page: Page, x: number, y: number, byTouch: boolean) {
  if (!byTouch) return page.mouse.click(x, y);
  const input = await page.context().newCDPSession(page);
  await input.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  await input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await input.detach();
}


const open = async (page: Page, chat: Frame, id: string, byTouch: boolean) => {
  const box = await chat.locator(`summary`).and(chat.locator(`[data-tool-message-id="${id}"] > summary, [data-detail-key="${id}"] > summary`)).boundingBox();
  if (!box) throw new Error('no '+id);
  await press(page, box.x + 20, box.y + 10, byTouch);
  await pause(chat, 400);
};

describe.each([
  ['phone', { width: 390, height: 844 }, true],
  ['desktop', { width: 1280, height: 800 }, false],
])('on a %s', (_, size, byTouch) => {
  test('select', async () => {
    const { page } = await openApp({ path: chatGalleryPath('recording=empty'), ...size });
    await chatFrame(page);
    const text = longAnswer(30000);
    const steps = [user('Go'), { ...agent(''), toolCalls: [{ name: 'shell', detailRef: 'r' }] }, agent(text.slice(0, 3000))];
    let messages = conversation('m', steps);
    await show(page, { messages, runPhase: 'streaming_text', desktop: !byTouch });
    const chat = await chatFrame(page);
    await pause(chat, 300);
    const record = await recordPlaces(chat);
    const selected = () => chat.evaluate(() => getSelection()?.toString());
    const log = async (what: string) => console.log(size.width, what, JSON.stringify(await record.movements()).slice(0, 300), await distance(chat), JSON.stringify(await selected()));
    let length = 3000;
    const grow = async (by = 500) => {
      length += by;
      messages = messages.with(-1, { ...messages.at(-1)!, content: text.slice(0, length) });
      await show(page, { messages });
      await pause(chat, 150);
    };
    await grow();
    await log('grown');
    // Drag while streaming.
    let box = { x: 0, y: 0, height: 0 };
    for (const par of (await chat.locator('p').all()).reverse()) {
      box = (await par.boundingBox())!;
      if (box.height > 40 && box.y > 0 && box.y + box.height < size.height) break;
    }
    box.y += 25;
    await page.screenshot({ path: `/tmp/page-sel0-${size.width}.png` });
    await page.mouse.move(box.x + 5, box.y + 8);
    await page.mouse.down();
    await grow();
    await grow();
    await log('held');
    await page.mouse.move(box.x + 100, box.y + 8, { steps: 4 });
    await log('dragged');
    await grow();
    await grow();
    await page.mouse.up();
    await grow();
    await grow(5000);
    await log('released');
    await page.screenshot({ path: `/tmp/page-sel-${size.width}.png` });
    await show(page, { runPhase: 'idle' });
    await pause(chat, 300);
    await log('idle');
    await page.mouse.click(box.x + 5, box.y + 8);
    await pause(chat, 300);
    await log('cleared');
    await page.mouse.wheel(0, 9000);
    await pause(chat, 300);
    await page.mouse.wheel(0, 9000);
    await pause(chat, 300);
    await log('at end');
  });
});
