import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { at } from '../e2e/support/app';
import { simulateShell } from '../e2e/support/simulateShell';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { countDrawnRows } from './countDrawnRows';
import { median, report } from './report';
import { threadClock } from './threadClock';

const PROJECTS = 200;
const SESSIONS = 5000;

const sessions = Array.from({ length: SESSIONS }, (_, index) => ({
  id: `s${index}`,
  title: `Task ${index}`,
  workDir: `/project${index % PROJECTS}`,
  lastUserMessageAt: new Date(Date.now() - index * 60_000).toISOString(),
}));

/** The time from the shell's answer with all sessions to the first frame with a project. */
const timeStart = (page: Page) =>
  page.evaluate(async () => {
    while (!document.querySelector('[data-testid^=sidebar-project-mac]')) {
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - (performance.getEntriesByName('snapshot')[0]?.startTime ?? 0);
  });

/** Scrolls, and returns how many rows were drawn again although they stayed visible. */
const countRedrawnRows = (page: Page, distance: number) =>
  at(page, 'desktop-sidebar-navigation-list').evaluate(async (list, distance) => {
    const inView = () => {
      const frame = list.getBoundingClientRect();
      const rows = [...list.querySelectorAll<HTMLElement>('[data-testid^=sidebar-project-mac]')];
      return rows
        .filter((row) => {
          const { top, bottom } = row.getBoundingClientRect();
          return top >= frame.top && bottom <= frame.bottom;
        })
        .map((row) => row.dataset.testid);
    };
    const before = new Set(inView());
    const drawn = new Set<unknown>();
    globalThis.drawnRows = drawn;
    list.scrollTop += distance;
    await new Promise((resume) => setTimeout(resume, 100));
    const keys = [...drawn].map((item) => `sidebar-${(item as { key: string }).key}`);
    const again = new Set(keys.map((key) => key.replace('project:', 'project-')));
    if (!globalThis.hasDrawnRows) return Number.NaN;
    return inView().filter((id) => before.has(id) && again.has(id ?? '')).length;
  }, distance);

test('the sidebar of a native shell', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript(countDrawnRows, ['item']);
  await page.addInitScript(simulateShell, { accountId: HOME.userId, sessions });
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
  });

  const starts: number[] = [];
  for (let round = 0; round < 5; round += 1) {
    await page.goto(`${url}/machines`);
    starts.push(await timeStart(page));
  }
  await page.waitForTimeout(3000);

  const usedTime = await threadClock(page);
  const costs: number[] = [];
  for (let round = 0; round < 20; round += 1) {
    const before = await usedTime();
    await page.evaluate((round) => {
      const updatedAt = new Date().toISOString();
      const activity = { runId: `r${round}`, runPhase: 'thinking', updatedAt } as const;
      window.reportSession('s1', { activity });
    }, round);
    await page.waitForTimeout(200);
    costs.push((await usedTime()) - before);
  }

  let drawnAgain = 0;
  for (let round = 0; round < 20; round += 1) drawnAgain += await countRedrawnRows(page, 150);
  await close();

  report(`The sidebar with ${PROJECTS} projects and ${SESSIONS} sessions`, [
    {
      what: 'From the snapshot to the first project',
      result: `${Math.round(median(starts))} ms`,
      aim: 'under 1 s',
      reached: median(starts) < 1000,
    },
    {
      what: 'An activity event, from the host to the screen',
      result: `${median(costs).toFixed(1)} ms`,
      aim: 'under 50 ms',
      reached: median(costs) < 50,
    },
    {
      what: 'Rows drawn again while they scroll within the view',
      result: `${drawnAgain}`,
      aim: 'none',
      reached: drawnAgain === 0,
    },
  ]);
});
