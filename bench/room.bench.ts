import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { at, phoneApp } from '../e2e/app';
import { goBack } from '../e2e/shell';
import { countDrawnRows } from './countDrawnRows';
import { median, report } from './report';

const openApp = phoneApp();
const TURNS = 7;
const ROOMS = { small: 100, large: 10_000 };

async function rowsDrawnBy(page: Page, act: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => void Object.assign(globalThis, { drawnRows: new Set() }));
  await act();
  await page.waitForTimeout(700);
  return page.evaluate(() => globalThis.drawnRows?.size ?? 0);
}

/** From the press on the room to the frame that has its newest message in view. */
const timeOpening = (page: Page, roomId: string, newest: string) =>
  at(page, `room-row-${roomId}`).evaluate(async (row: HTMLElement, newest) => {
    const isShown = (text: Element) =>
      text.textContent === newest &&
      text.checkVisibility({ opacityProperty: true }) &&
      text.getBoundingClientRect().bottom < innerHeight;
    const began = performance.now();
    row.click();
    do await new Promise(requestAnimationFrame);
    while (![...document.querySelectorAll('[data-testid=room-message-text]')].some(isShown));
    return performance.now() - began;
  }, newest);

test('a room with 10,000 messages', async () => {
  const { page, control } = await openApp({
    path: '/spaces',
    signedIn: true,
    async arrange(control, page) {
      await page.addInitScript(countDrawnRows, ['message']);
      for (const id of Object.keys(ROOMS)) {
        control.addRoom(control.signIn().user.id, { id, name: id });
        control.addRoomMessage(id, 'Maya', 'Hello');
      }
    },
  });

  async function measure(roomId: keyof typeof ROOMS) {
    const newest = `No. ${ROOMS[roomId]}`;
    // An open room stores all that it has missed.
    await at(page, `room-row-${roomId}`).click();
    await at(page, 'room-messages').getByText('Hello').waitFor();
    control.addRoomMessages(roomId, 'Maya', ROOMS[roomId]);
    await at(page, 'room-messages')
      .getByText(newest, { exact: true })
      .waitFor({ timeout: 120_000 });

    const times: number[] = [];
    const rows: number[] = [];
    for (let turn = 0; turn < TURNS; turn++) {
      await goBack(page);
      await page.waitForTimeout(1000);
      rows.push(
        await rowsDrawnBy(page, async () => times.push(await timeOpening(page, roomId, newest))),
      );
    }
    await at(page, 'room-input').click();
    const typing = await rowsDrawnBy(page, () => page.keyboard.type('typing', { delay: 60 }));
    await goBack(page);
    return { time: median(times), rows: median(rows), typing };
  }

  const small = await measure('small');
  const large = await measure('large');
  report('A room with 10,000 messages stored', [
    {
      what: 'From opening to its newest message',
      result: `${large.time.toFixed(0)} ms, with 100 messages ${small.time.toFixed(0)} ms`,
      aim: 'under 200 ms',
      reached: large.time < 200,
    },
    {
      what: 'Rows drawn on opening',
      result: `${large.rows}, with 100 messages ${small.rows}`,
      aim: 'no more than with 100',
      reached: large.rows <= small.rows,
    },
    {
      what: 'Rows drawn for key presses',
      result: `${large.typing}`,
      aim: 'none',
      reached: large.typing === 0,
    },
  ]);
});
