/*
 * Measures the sync of the session list in a browser, with 1,000 and with 5,000 sessions.
 * `measure` fills a service, opens the workbench page and reads the timings that the page shows as
 * JSON. It times the first start, then later starts, then rounds in which the page misses 1,000
 * changes and catches up. The report compares both sizes, and the first start may take just under
 * six times as long for five times the sessions.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { SyncTimings } from '@/workbench/SyncWorkbench';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { median, report } from './report';

const ROUND_TRIP_MS = 50;
const MISSED = 1000;
const ROUNDS = 5;

async function measure(count: number) {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  for (let index = 0; index < count; index += 1) {
    const session = { ...HOME, id: `s${index}`, workDir: `project${index % 20}`, title: 'A task' };
    const payload = 'Please look into the build that failed last night.';
    // The timestamps rise by at least 1 ms from one session to the next and stay in the past, so
    // no two sessions share one.
    control.addSession(session, [{ role: 'user', ts: Date.now() - count + index, payload }]);
  }

  const { page, url } = await browserOnDisk();
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });
  const timings = async (): Promise<SyncTimings> =>
    JSON.parse(await page.getByTestId('timings').innerText());
  // Reads the timings once more after the poll, because `expect.poll` doesn't hand back the value
  // that passed.
  async function until(isReached: (now: SyncTimings) => boolean): Promise<SyncTimings> {
    await expect.poll(timings, { timeout: 240_000, interval: 500 }).toSatisfy(isReached);
    return timings();
  }
  async function start(): Promise<number> {
    await page.goto(`${url}/workbench/sync`);
    return (await until(({ listed, passes }) => listed === count && passes.length > 0)).listedAfter;
  }
  async function catchUp(round: number): Promise<number> {
    const before = (await timings()).passes.length;
    // Leaves only this round's requests for the sum below. The browser's buffer for such entries
    // is limited too, and a full one takes no more.
    await page.evaluate(() => performance.clearResourceTimings());
    // The sockets close before the changes, and the loop awaits nothing, so the page has to fetch
    // the changes once it is connected again.
    control.closeSockets(1006);
    for (let index = 0; index < MISSED; index += 1) {
      // The round's number makes each title new. With the same title, a later round would have
      // nothing to catch up on.
      control.changeSession(`s${index}`, { title: `Renamed ${round}` });
    }
    const { passes } = await until((now) => now.passes.length > before);
    // The time that the sync has waited for the service. The requests for sessions run one after another,
    // so their times are added up.
    const roundTrips = await page.evaluate(() =>
      performance
        .getEntriesByType('resource')
        .filter(({ name }) => name.includes('/sessions'))
        .reduce((sum, { duration }) => sum + duration, 0),
    );
    // With 3 passes before, `passes[3]` is the first one after the break, and `until` has made
    // sure that it exists. If it took 400 ms and its requests 150 ms, 250 ms are left for the
    // app's own work.
    return (passes[before] ?? 0) - roundTrips;
  }
  async function medianOf(run: (round: number) => Promise<number>): Promise<number> {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) times.push(await run(round));
    return Math.round(median(times));
  }

  // The order matters: only the first start finds an empty database, and the delay of the answers
  // is set after the starts, so it lengthens none of them.
  const firstStart = Math.round(await start());
  const laterStart = await medianOf(start);
  control.next('GET *', { type: 'wait', ms: ROUND_TRIP_MS }, Number.POSITIVE_INFINITY);
  const caughtUp = await medianOf(catchUp);
  await page.close();
  return { firstStart, laterStart, caughtUp };
}

test('the sync in a browser', { timeout: 600_000 }, async () => {
  // The second size begins when the first has closed its page, so they don't compete for the
  // processor.
  const [few, many] = [await measure(1000), await measure(5000)];
  const growth = (figure: keyof typeof few) =>
    `${few[figure]} ms with 1,000 sessions, ${many[figure]} ms with 5,000`;
  report('Sync, browser', [
    {
      what: '1,000 missed changes caught up, beyond the round trips',
      result: growth('caughtUp'),
      aim: 'under 300 ms',
      reached: Math.max(few.caughtUp, many.caughtUp) < 300,
    },
    {
      what: 'Start to the complete list',
      result: growth('laterStart'),
      aim: 'under 500 ms',
      reached: many.laterStart < 500,
    },
    {
      what: 'The very first start, which fetches every conversation',
      result: growth('firstStart'),
      aim: 'in proportion',
      reached: many.firstStart < 6 * few.firstStart,
    },
  ]);
});
