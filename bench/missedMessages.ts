import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { HOME, startLocalService } from '../local-service/server';
import { type Measurement, report } from './report';

const KNOWN = 100;
const MESSAGES = 20_000;
const LATE_MS = 200;
const AIM_MS = 1000;

declare global {
  var placesOfNewest: Set<number>;
}

/** Records in each frame the position of the newest message, or 0 while it is missing. */
const recordNewest = (newest: string) => {
  globalThis.placesOfNewest = new Set();
  const note = () => {
    const texts = [...document.querySelectorAll<HTMLElement>('[dir=auto]')];
    const text = texts.find((one) => one.textContent === newest && one.checkVisibility());
    globalThis.placesOfNewest.add(Math.round(text?.getBoundingClientRect().top ?? 0));
    requestAnimationFrame(note);
  };
  note();
};

/**
 * Measures how fast a room opens if the device doesn't have its newest 19,900 messages yet. The room is
 * pressed as soon as it is in the list, and each answer of the service takes a moment.
 */
export async function measureMissedMessages(
  page: Page,
  url: string,
  open: (name: string, newest: string) => Promise<number>,
): Promise<void> {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  control.addRoom(HOME.userId, { id: 'busy', name: 'Busy' });
  control.addRoomMessages('busy', 'Maya', KNOWN);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  const pages = (bound: string) =>
    control.requests('GET /rooms/busy/messages').filter(({ url }) => url?.includes(bound)).length;
  await page.goto(url);
  await expect.poll(() => pages('after='), { timeout: 60_000 }).toBeGreaterThan(0);
  await page.waitForTimeout(3000);
  await page.goto('about:blank');
  control.addRoomMessages('busy', 'Maya', MESSAGES - KNOWN, { silent: true });
  control.next('*', { type: 'wait', ms: LATE_MS }, Number.POSITIVE_INFINITY);

  await page.goto(url);
  const newest = `No. ${MESSAGES - KNOWN}`;
  const time = await open('Busy', newest);
  await page.waitForTimeout(100);
  await page.evaluate(recordNewest, newest);
  // The app fetches older and older pages, until it reaches the messages that it knows.
  const lastPage = `before=${KNOWN + 1}`;
  const isFilled = () => pages('before=') >= (MESSAGES - KNOWN) / 100 || pages(lastPage) > 0;
  await expect.poll(isFilled, { timeout: 200_000, interval: 500 }).toBe(true);
  await page.waitForTimeout(1000);
  const places = await page.evaluate(() => [...globalThis.placesOfNewest]);

  const measurements: Measurement[] = [
    {
      what: 'From opening to its newest message',
      result: `${time.toFixed(0)} ms`,
      aim: `under ${AIM_MS} ms`,
      reached: time < AIM_MS,
    },
    {
      what: 'Places of that message while the others arrive',
      result: places.join(', '),
      aim: 'one',
      reached: places.length === 1,
    },
  ];
  report(
    `${MESSAGES} messages, of which the first ${KNOWN} are known, ${LATE_MS} ms an answer`,
    measurements,
  );
}
