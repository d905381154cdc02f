/*
 * Measures a chat room on a phone-sized page: how fast it opens at its newest message, and how
 * many messages are drawn for that and for typing. The first test stores a room of 100 and one of
 * 10,000 messages, waits until the long history has been requested to its end, and runs the same
 * `measure` on both, so the small room is the yardstick for the large one. The second test hands
 * `timeOpening` to `measureMissedMessages`, which sets up a room whose newest messages the device
 * lacks.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { at } from '../e2e/support/app';
import { goBack } from '../e2e/support/shell';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { countDrawnRows, rowsDrawnBy } from './countDrawnRows';
import { measureMissedMessages } from './missedMessages';
import { median, report } from './report';

const ROUNDS = 7;
/** Long enough for the service to answer and the app to draw the result. */
const LATER_MS = 700;
/**
 * The keys serve as ids and names of the rooms, the values as their number of messages. The newest
 * message carries that number, so in `large` it is `No. 10000`.
 */
const ROOMS = { small: 100, large: 10_000 };

/** The time from pressing the room to the frame in which its newest message is visible. */
const timeOpening = (page: Page, roomId: string, newest: string) =>
  at(page, `room-row-${roomId}`).evaluate(async (row: HTMLElement, newest) => {
    // The message counts only when a user could read it. One that is still transparent, or lies
    // below the lower edge of the window, keeps the loop waiting.
    const isShown = (text: Element) =>
      text.textContent === newest &&
      text.checkVisibility({ opacityProperty: true }) &&
      text.getBoundingClientRect().bottom < innerHeight;
    // The press and both readings of the clock happen inside the page, so the way between the test
    // and the browser adds nothing.
    const began = performance.now();
    row.click();
    do await new Promise(requestAnimationFrame);
    while (![...document.querySelectorAll('[data-testid=room-message-text]')].some(isShown));
    return performance.now() - began;
  }, newest);

test('a room with 10,000 messages', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  for (const [id, count] of Object.entries(ROOMS)) {
    control.addRoom(HOME.userId, { id, name: id });
    control.addRoomMessages(id, 'Maya', count);
  }
  const { page, url } = await browserOnDisk();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.addInitScript(countDrawnRows, ['message']);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  await page.goto(`${url}/spaces`);
  // The replica loads the whole history from the newest message back, 100 messages at a time. So the request
  // for the messages before the 101st is the last.
  const isStored = () =>
    control.requests('GET /rooms/large/messages').some(({ url }) => url?.includes('before=101&'));
  await expect.poll(isStored, { timeout: 200_000 }).toBe(true);

  async function measure(roomId: keyof typeof ROOMS) {
    const newest = `No. ${ROOMS[roomId]}`;
    // Opens the room once untimed, because each round begins by going back. So the rounds time a
    // room that has been opened before.
    await at(page, `room-row-${roomId}`).click();
    const times: number[] = [];
    const rows: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await goBack(page);
      await page.waitForTimeout(1000);
      const open = async () => {
        // One opening gives both figures. The wait belongs to the counted work, so rows drawn
        // after the newest message has appeared are counted too.
        times.push(await timeOpening(page, roomId, newest));
        await page.waitForTimeout(LATER_MS);
      };
      rows.push(await rowsDrawnBy(page, open));
    }
    await at(page, 'room-input').click();
    const typing = await rowsDrawnBy(page, async () => {
      await page.keyboard.type('typing', { delay: 60 });
      await page.waitForTimeout(LATER_MS);
    });
    // Returns to the list, where the next call has to find its room's row.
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

test('a room with 19,900 messages that the phone has missed', async () => {
  const { page, url } = await browserOnDisk();
  await page.setViewportSize({ width: 390, height: 844 });
  await measureMissedMessages(page, `${url}/spaces`, async (_, newest) => {
    // The wait for the row stays outside `timeOpening`, so the time starts at the press and not at
    // the page's load.
    await at(page, 'room-row-busy').waitFor();
    return timeOpening(page, 'busy', newest);
  });
});
