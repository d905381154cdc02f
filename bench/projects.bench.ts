/*
 * Measures the list of projects on a phone-sized page that already holds 5,000 sessions in its
 * database. A visit to the sync workbench fills that database first, and the test goes on only
 * when all sessions are listed. Then it times starts of the app, openings of a long conversation
 * and activity events, and at last scrolls through the largest project while it collects long
 * tasks. The order counts, since each part begins on the screen that the one before has left.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { at } from '../e2e/support/app';
import { addTalk, CONSENTED } from '../e2e/support/conversation';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { timeOpening, within } from './chatTimes';
import { countDrawnRows, rowsDrawnBy } from './countDrawnRows';
import { type Measurement, median, report } from './report';
import { threadClock } from './threadClock';

const PROJECTS = 200;
const SESSIONS = 5000;
const IN_LARGEST = 1000;
const STARTS = 7;

/** The time from the navigation to the frame in which the projects are visible. */
async function timeStart(page: Page, url: string): Promise<number> {
  await page.goto('about:blank');
  // The page that was left needs a moment to close the database's files. Until then, no other page can open
  // them.
  await page.waitForTimeout(1000);
  // `commit` resolves as soon as the new document takes over, so the check below already runs
  // while the app loads.
  await page.goto(url, { waitUntil: 'commit' });
  return page.evaluate(async () => {
    const isDrawn = () =>
      document
        .querySelector('[data-testid=project-row]')
        ?.checkVisibility({ opacityProperty: true });
    while (!isDrawn()) await new Promise(requestAnimationFrame);
    // Runs right after the frame is painted, before the rows out of view are drawn.
    await scheduler.postTask(() => {}, { priority: 'user-blocking' });
    // The page's clock begins at its own navigation, so this reading is the whole duration and
    // needs no start time to subtract.
    return performance.now();
  });
}

test('projects', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  for (let index = 0; index < SESSIONS; index += 1) {
    // The first 1,000 sessions share one project. The other 4,000 go to `project0` up to
    // `project198`, about 20 in each, which makes 200 projects together with `largest`.
    const workDir = index < IN_LARGEST ? 'largest' : `project${index % (PROJECTS - 1)}`;
    const id = `s${index}`;
    const userState = { sessionId: id, userId: HOME.userId, manualUnread: index % 100 === 0 };
    const payload = 'Please look into the build that failed last night.';
    control.addSession({ ...HOME, id, workDir, title: `Task ${index}`, userState }, [
      { role: 'user', ts: Date.now() - index * 60_000, payload },
    ]);
  }

  // This conversation is the one more session in `SESSIONS + 1` below, and the one that is opened
  // for `openings`.
  addTalk(control, 500);

  const { page, url } = await browserOnDisk();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.addInitScript(countDrawnRows, ['projectKey']);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
    ...CONSENTED,
  });
  await page.goto(`${url}/workbench/sync`);
  const listed = async () => JSON.parse(await at(page, 'timings').innerText()).listed;
  await expect.poll(listed, { timeout: 240_000, interval: 1000 }).toBe(SESSIONS + 1);
  await page.goto(url);
  await at(page, 'root-tab-projects').click();
  const largest = at(page, 'project-row').filter({ hasText: 'largest' });
  await largest.waitFor();
  await page.waitForTimeout(5000);

  const starts: number[] = [];
  for (let round = 0; round < STARTS; round++) {
    starts.push(await timeStart(page, url));
    await page.waitForTimeout(2000);
  }
  await at(page, 'project-row').filter({ hasText: 'atlas' }).click();
  await at(page, 'session-row-talk').waitFor();
  const openings: number[] = [];
  for (let round = 0; round < STARTS; round++) openings.push(await timeOpening(page));
  await at(page, 'project-back').click();

  const usedTime = await threadClock(page);
  const rows: number[] = [];
  // Sends 30 events for one session and takes the median of the thread's time for them. The counts
  // of drawn rows from both calls collect in the shared `rows`, so the report's line about rows
  // covers 60 events.
  async function timeEvents(sessionId: string, where: string): Promise<Measurement> {
    const costs: number[] = [];
    for (let round = 0; round < 30; round += 1) {
      const sendEvent = async () => {
        const before = await usedTime();
        const run = { runId: `r${round}`, updatedAt: new Date().toISOString() };
        // Even rounds set an activity and odd ones clear it, so each event changes what the
        // session has to show. An event that repeats the state might draw nothing.
        control.setActivity(sessionId, round % 2 ? null : { ...run, runPhase: 'thinking' });
        // `setActivity` isn't awaited, so this wait gives the event time to reach the screen
        // before the second reading.
        await new Promise((resume) => setTimeout(resume, 300));
        costs.push((await usedTime()) - before);
      };
      rows.push(await rowsDrawnBy(page, sendEvent));
    }
    return {
      what: `An event ${where}, from the socket through the database to the screen`,
      result: `${median(costs).toFixed(1)} ms`,
      aim: 'under 8 ms',
      reached: median(costs) < 8,
    };
  }
  // The calls run one after the other, so no event falls into the other's measurement. `s1` lies
  // in `largest`, and `s1001` in `project6`, as 1001 % 199 is 6.
  const events = [
    await timeEvents('s1', `in the project of ${IN_LARGEST}`),
    await timeEvents(`s${IN_LARGEST + 1}`, 'in a project of 20'),
  ];

  await largest.click();
  await at(page, 'session-row-s0').waitFor();
  await page.waitForTimeout(2000);
  const longTasks = await at(page, 'project-sessions').evaluate(async (frame) => {
    // Finds the scrolling box by its shape: its content is more than ten times as high as itself.
    // A box without height has to be excluded, because nearly any content would pass that test.
    const list = [frame, ...frame.querySelectorAll('div')].find(
      (box) => box.scrollHeight > 10 * box.clientHeight && box.clientHeight > 0,
    );
    if (!list) throw new Error('The list does not scroll');
    const durations: number[] = [];
    new PerformanceObserver((seen) =>
      durations.push(...seen.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' });
    // Both heights are read again at each step, as the list may grow while it scrolls. `scrollTop`
    // can be a fraction, so without the tolerance of 1 pixel the loop might never see the end.
    while (list.scrollTop + list.clientHeight < list.scrollHeight - 1) {
      list.scrollTop += 100;
      await new Promise(requestAnimationFrame);
    }
    return durations;
  });

  report(`${PROJECTS} projects with ${SESSIONS} sessions`, [
    within('From the navigation to the list of projects', starts, 600),
    within('From the press on a session of 500 turns to its first message', openings, 250),
    {
      what: 'Rows drawn for one activity event',
      result: `${Math.min(...rows)} to ${Math.max(...rows)}`,
      aim: 'one',
      reached: rows.every((count) => count === 1),
    },
    ...events,
    {
      what: `Tasks over 50 ms while ${IN_LARGEST} sessions scroll by`,
      result: longTasks.length ? `${longTasks.length}, up to ${Math.max(...longTasks)} ms` : 'none',
      aim: 'none',
      reached: longTasks.length === 0,
    },
  ]);
});
