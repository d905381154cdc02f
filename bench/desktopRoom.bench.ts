import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { delay } from '@/model/async/delay';
import type { DesktopHostBridge } from '@/platform/desktopHost/bridge';
import { at } from '../e2e/support/app';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { countDrawnRows, rowsDrawnBy } from './countDrawnRows';
import { measureMissedMessages } from './missedMessages';
import { median, report } from './report';

const STORED = 20_000;
const LOADED = 3000;
const NEWS = 200;
const ROUNDS = 7;
const PER_SECOND = 20;
const SECONDS = 60;

declare global {
  var vantorelDesktop: DesktopHostBridge;
  /** When the page was told of the room's newest message. */
  var revisedAt: number;
}

const row = (page: Page, text: string) =>
  at(page, 'desktop-room-public-messages').getByText(text, { exact: true });

/** The time from pressing a room to the frame in which its newest message is visible. */
const timeOpening = (page: Page, name: string, newest: string) =>
  page.evaluate(
    async ([name, newest]) => {
      const find = (text: string) =>
        [...document.querySelectorAll<HTMLElement>('[dir=auto]')].find(
          (one) => one.textContent === text && one.checkVisibility(),
        );
      const began = performance.now();
      find(name)?.click();
      do await new Promise(requestAnimationFrame);
      while (!find(newest)?.closest('[data-testid=desktop-room-public-messages]'));
      return performance.now() - began;
    },
    [name, newest] as const,
  );

test('a room with 20,000 messages on the desktop', { timeout: 900_000 }, async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  control.addRoom(HOME.userId, { id: 'small', name: 'Small' });
  control.addRoomMessages('small', 'Maya', 10);
  control.addRoom(HOME.userId, { id: 'large', name: 'Large' });
  control.addRoomMessages('large', 'Maya', STORED);
  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript(countDrawnRows, ['message']);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  await page.goto(`${url}/room-workspace?roomId=small`);
  const pages = () => control.requests('GET /rooms/large/messages').length;
  await expect.poll(pages, { timeout: 600_000, interval: 500 }).toBeGreaterThan(STORED / 100);
  await page.waitForTimeout(3000);

  const openings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await timeOpening(page, 'Small', 'No. 10');
    await page.waitForTimeout(500);
    openings.push(await timeOpening(page, 'Large', `No. ${STORED}`));
    await page.waitForTimeout(500);
  }

  const list = at(page, 'desktop-room-public-messages');
  const oldest = row(page, `No. ${STORED - LOADED + 1}`);
  while ((await oldest.count()) === 0) {
    await list.evaluate((view) => {
      view.scrollTop = 0;
    });
    await page.waitForTimeout(50);
  }
  await at(page, 'desktop-room-scroll-latest').click();
  await row(page, `No. ${STORED}`).waitFor();

  await page.evaluate(() =>
    vantorelDesktop.sync.subscribe((event) => {
      const { type } = event as { type: string };
      if (type === 'room-revision') globalThis.revisedAt ||= performance.now();
    }),
  );
  const timeNews = async (text: string) => {
    let time = Number.NaN;
    const rows = await rowsDrawnBy(page, async () => {
      const drawn = page.evaluate(async (text) => {
        globalThis.revisedAt = 0;
        const view = document.querySelector('[data-testid=desktop-room-public-messages]');
        do await new Promise(requestAnimationFrame);
        while (!view?.textContent?.includes(text));
        return performance.now() - globalThis.revisedAt;
      }, text);
      control.addRoomMessage('large', 'Maya', text);
      time = await drawn;
      // Waits for everything else that the message causes.
      await page.waitForTimeout(700);
    });
    return { time, rows };
  };
  const first = [];
  for (let round = 0; round < ROUNDS; round++) first.push(await timeNews(`First ${round}.`));
  control.addRoomMessages('large', 'Maya', NEWS);
  await page.waitForTimeout(5000);
  const last = [];
  for (let round = 0; round < ROUNDS; round++) last.push(await timeNews(`Last ${round}.`));

  const opening = median(openings);
  const [early, late] = [first, last].map((news) => median(news.map(({ time }) => time)));
  const rowsDrawn = median(last.map(({ rows }) => rows));
  const inDocument = await list.getByRole('article').count();
  report('A room with 20,000 messages on the desktop', [
    {
      what: 'From opening to its newest message',
      result: `${opening.toFixed(0)} ms`,
      aim: 'under 300 ms',
      reached: opening < 300,
    },
    {
      what: 'With 3,000 loaded, from the revision to the new row',
      result: `${early?.toFixed(0)} ms, after ${NEWS} more ${late?.toFixed(0)} ms`,
      aim: 'under 100 ms',
      reached: Math.max(early ?? 0, late ?? 0) < 100,
    },
    {
      what: 'Rows drawn for one new message',
      result: `${rowsDrawn}`,
      aim: 'no more than 2',
      reached: rowsDrawn <= 2,
    },
    {
      what: 'Rows in the document',
      result: `${inDocument}`,
      aim: 'under 100',
      reached: inDocument < 100,
    },
  ]);
});

test('a room with 19,900 messages that the desktop has missed', async () => {
  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await measureMissedMessages(page, url, async (name, newest) => {
    await page.getByText(name, { exact: true }).first().waitFor();
    return timeOpening(page, name, newest);
  });
});

test('a lively room on the desktop', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  control.addRoom(HOME.userId, { id: 'lively', name: 'Lively' });
  control.addRoomMessages('lively', 'Maya', 10);
  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  await page.goto(`${url}/room-workspace?roomId=lively`);
  await row(page, 'No. 10').waitFor();
  await page.waitForTimeout(2000);

  const timeUntilShown = async (text: string) => {
    const began = performance.now();
    control.addRoomMessage('lively', 'Maya', text);
    await page.waitForFunction(
      (text) =>
        document
          .querySelector('[data-testid=desktop-room-public-messages]')
          ?.textContent?.includes(text),
      text,
    );
    return performance.now() - began;
  };
  const alone: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    alone.push(await timeUntilShown(`Alone ${round}.`));
    await page.waitForTimeout(500);
  }

  const began = performance.now();
  for (let sent = 1; sent < PER_SECOND * SECONDS; sent++) {
    control.addRoomMessage('lively', 'Maya', `Of many ${sent}.`);
    await delay(began + (sent * 1000) / PER_SECOND - performance.now());
  }
  const behind = await timeUntilShown('The last.');
  report(`${PER_SECOND} messages a second for ${SECONDS} s on the desktop`, [
    {
      what: 'Until the last one shows',
      result: `${behind.toFixed(0)} ms, a single message ${median(alone).toFixed(0)} ms`,
      aim: 'under 1 s',
      reached: behind < 1000,
    },
  ]);
});
