/*
 * Measures the list of 500 rooms on a phone-sized page: how many rows one new message draws, and
 * how long a start takes from the query of the database to the first row. The page first loads
 * everything from the service until its requests come to rest, since requests still under way
 * would disturb the counts. The messages come next, and the reloads last, because from then on the
 * service leaves requests for rooms unanswered. `recordFirstSight` runs in each new document and
 * leaves its times in `firstSeen`, which the test reads after each reload.
 */
import { expect, onTestFinished, test } from 'vitest';
import { at } from '../e2e/support/app';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { countDrawnRows, rowsDrawnBy } from './countDrawnRows';
import { median, report } from './report';

const ROOMS = 500;

declare global {
  // Times on the page's own clock, under `reading` for the query and under `rooms-screen` and
  // `room-row` for what appeared.
  var firstSeen: Record<string, number>;
}

/**
 * Records when the tab with the rooms appeared, when the app read the rooms from the database, and when the
 * first room appeared.
 */
function recordFirstSight(): void {
  globalThis.firstSeen = {};
  // The original method is kept and called with the same arguments, so the worker gets its
  // messages unchanged. The replacement has to be in place before the app sends its first query.
  const { postMessage } = Worker.prototype;
  Worker.prototype.postMessage = function (...given: unknown[]) {
    // Looks for the query in the whole message to SQLite's worker, because its place may vary.
    if (!firstSeen.reading && JSON.stringify(given[0]).includes('FROM room_summaries')) {
      firstSeen.reading = performance.now();
    }
    Reflect.apply(postMessage, this, given);
  };
  // Observes the document itself, as an init script runs before the page has a body. `??=` keeps
  // the first time when later changes find the same element again.
  new MutationObserver(() => {
    for (const id of ['rooms-screen', 'room-row']) {
      if (document.querySelector(`[data-testid^="${id}"]`)) firstSeen[id] ??= performance.now();
    }
  }).observe(document, { childList: true, subtree: true });
}

test('rooms', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  const other = control.addAccount('+8613700137000', { name: 'Ann' });
  for (let index = 0; index < ROOMS; index += 1) {
    // Every tenth room belongs to the user, 50 in all. The other 450 are Ann's, so the user must
    // be added as a member to see them.
    const ownerId = index % 10 ? other.id : HOME.userId;
    const id = control.addRoom(ownerId, { id: `r${index}`, name: `Room ${index}` });
    if (ownerId === other.id) control.addRoomMember(id, HOME.userId);
    for (const name of ['Ann', 'Ben', 'Cy']) control.addRoomMessage(id, name, 'See you at three.');
  }

  const { page, url } = await browserOnDisk();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.addInitScript(countDrawnRows, ['listedRoomId', 'roomId']);
  await page.addInitScript(recordFirstSight);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  await page.goto(`${url}/spaces`);
  let asked = 0;
  // Compares the number of requests with that of the poll 3 seconds before. The first poll can't
  // pass, since `before` is 0 then and at least 500 requests are needed.
  const isAtRest = () => {
    const before = asked;
    asked = control.requests('GET /rooms/*/messages').length;
    return asked >= ROOMS && asked === before;
  };
  await expect.poll(isAtRest, { timeout: 240_000, interval: 3000 }).toBe(true);

  const rows: number[] = [];
  for (let round = 0; round < 20; round += 1) {
    const sendMessage = async () => {
      // Goes through `r499` down to `r495` and starts again, so rounds 0 and 5 both write to
      // `r499`.
      control.addRoomMessage(`r${ROOMS - 1 - (round % 5)}`, 'Ben', `News ${round}`);
      await page.getByText(`News ${round}`).waitFor();
      await page.waitForTimeout(500);
    };
    rows.push(await rowsDrawnBy(page, sendMessage));
  }

  // Without an answer of the service, the rooms can only come from the database.
  control.next('GET /rooms*', { type: 'hang' }, Number.POSITIVE_INFINITY);
  const starts: Record<string, number>[] = [];
  for (let round = 0; round < 5; round += 1) {
    await page.reload();
    await at(page, `room-row-r${ROOMS - 1}`).waitFor();
    starts.push(await page.evaluate(() => firstSeen));
  }
  // A time that was never recorded becomes NaN here, which `median` passes on and `report` turns
  // into a failure.
  const between = (from: string, to: string) =>
    Math.round(median(starts.map((seen) => Number(seen[to]) - Number(seen[from]))));
  const shownIn = between('reading', 'room-row');

  report(`${ROOMS} rooms`, [
    {
      what: 'At a start, from the database to the screen',
      result: `${shownIn} ms, after ${between('rooms-screen', 'reading')} ms to open the database`,
      aim: 'under 300 ms',
      reached: shownIn < 300,
    },
    {
      what: 'Rows drawn for one message',
      result: `${Math.min(...rows)} to ${Math.max(...rows)}`,
      aim: 'one',
      reached: rows.every((count) => count === 1),
    },
  ]);
});
