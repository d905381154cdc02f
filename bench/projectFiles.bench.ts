/*
 * Measures how the desktop's page copes with large projects: one file of 25 MiB read for its
 * preview, and a folder of 5,000 files scrolled in the sidebar. The files are written to the
 * service's folder before the browser opens. `longestTask` wraps both pieces of work and tells how
 * long the page's thread was blocked at worst. During the scrolling, the rows in the document are
 * counted too, which shows whether only those near the view are built.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { onTestFinished, test } from 'vitest';
import { at } from '../e2e/support/app';
import { HOME, startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { report } from './report';

const ENTRIES = 5000;
const LARGEST_PREVIEW = 25 * 1024 * 1024;

const fileRows = (page: Page) => page.getByTestId(/^project-file-.*:entry:/);

/** The longest task of the page's own thread during some work, or 0 if none took over 50 ms. */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  // The array hangs on the page's global object, because the later `evaluate` can't reach the
  // variables of this one. A second call puts a new array there, while the first observer goes on
  // filling its own, so the two measurements don't mix.
  await page.evaluate(() => {
    const tasks: number[] = [];
    Object.assign(globalThis, { tasks });
    new PerformanceObserver((seen) =>
      tasks.push(...seen.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' });
  });
  await work();
  // An entry reaches the observer only after its task has ended, so the last ones need a moment.
  await page.waitForTimeout(300);
  // Without the 0, an empty list would give -Infinity, which `report` rejects.
  return page.evaluate(() => Math.max(0, ...(globalThis as unknown as { tasks: number[] }).tasks));
}

test("a project's files on the desktop", async () => {
  const { control, url: resolvedUrl, folder, close } = await startLocalService();
  onTestFinished(close);
  control.addSession({ ...HOME, id: 's1', title: 'Task', workDir: 'atlas' }, [
    { role: 'user', payload: 'Hello' },
  ]);
  mkdirSync(`${folder}/atlas/many`, { recursive: true });
  writeFileSync(`${folder}/atlas/large.bin`, randomBytes(LARGEST_PREVIEW));
  for (let index = 0; index < ENTRIES; index += 1) {
    writeFileSync(`${folder}/atlas/many/file${index}.txt`, '');
  }

  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(control.signIn()),
    lang: 'en',
  });
  await page.goto(`${url}/machines`);
  await page.getByRole('button', { name: 'Project Files' }).click();
  const large = page.getByRole('button', { name: 'large.bin' });
  await large.waitFor();
  await page.waitForTimeout(3000);

  const reading = await longestTask(page, async () => {
    await large.click();
    await at(page, 'project-file-preview-download').waitFor({ timeout: 120_000 });
  });
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'many', exact: true }).click();
  const list = at(page, 'desktop-sidebar-navigation-list');
  const more = page.getByTestId(/^project-file-.*:more:/);
  const scrollToEnd = () =>
    list.evaluate((view) => {
      view.scrollTop = view.scrollHeight;
    });
  const height = () => list.evaluate((view) => view.scrollHeight);
  // Loads the whole folder before anything is measured. The loop ends once the list is 5,000 × 32
  // = 160,000 pixels high, so it relies on rows of about that height or more.
  while ((await height()) < ENTRIES * 32) {
    await scrollToEnd();
    if (await more.isVisible()) await more.click();
    await page.waitForTimeout(50);
  }
  let built = 0;
  const scrolling = await longestTask(page, async () => {
    // The first step jumps from the end back to the top, the last one stops at 99 × 300 = 29,700
    // pixels.
    for (let step = 0; step < 100; step += 1) {
      await list.evaluate((view, top) => {
        view.scrollTop = top;
      }, step * 300);
      // Keeps the highest count of the steps, as a single large batch of rows is what matters.
      built = Math.max(built, await fileRows(page).count());
    }
  });

  report("A project's files beside the desktop's workspace", [
    {
      what: 'Longest task while a file of 25 MiB is read for its preview',
      result: reading ? `${Math.round(reading)} ms` : 'under 50 ms',
      aim: '200 ms',
      reached: reading <= 200,
    },
    {
      what: `Rows built at one time for ${ENTRIES} files`,
      result: `${built}`,
      aim: 'those in view, under 60',
      reached: built < 60,
    },
    {
      what: `Longest task while ${ENTRIES} files scroll by`,
      result: scrolling ? `${Math.round(scrolling)} ms` : 'under 50 ms',
      aim: '200 ms',
      reached: scrolling <= 200,
    },
  ]);
});
