import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { databaseChecks } from '@/platform/database/databaseChecks';
import { phoneApp } from './support/app';
import { DATABASE_WORKBENCH, runDatabaseTask } from './support/databaseWorkbench';
import { addSession } from './support/shell';

const openApp = phoneApp();

test("the browser's SQLite passes the checks for the databases of all platforms", async () => {
  const { page } = await openApp({ path: DATABASE_WORKBENCH });
  expect(await runDatabaseTask(page, 'port-checks')).toEqual(
    Object.fromEntries(databaseChecks.map(({ name }) => [name, 'holds'])),
  );
});

test('written data is there after a reload, and a second tab waits until the first is closed', async () => {
  const { page: first } = await openApp({ path: DATABASE_WORKBENCH });
  for (const count of [1, 2, 3]) {
    await first.reload();
    expect(await runDatabaseTask(first, 'count-up')).toBe(count);
  }

  const second = await first.context().newPage();
  await second.goto(first.url());
  await second.getByRole('heading', { name: 'Vantorel已在另一个标签页中打开' }).waitFor();
  await first.close();
  await expect.poll(() => runDatabaseTask(second, 'count-up')).toBe(4);
});

test('the database opens after a first start that was interrupted while it created its files', async () => {
  const { page } = await openApp({
    path: DATABASE_WORKBENCH,
    arrange: (_, page) =>
      page.addInitScript(`navigator.locks.request('local-database', async () => {
        const root = await navigator.storage.getDirectory();
        const pool = await root.getDirectoryHandle('expo-sqlite', { create: true });
        await pool.getFileHandle('first', { create: true });
      })`),
  });
  expect(await runDatabaseTask(page, 'count-up')).toBe(1);
});

/**
 * Keeps one of the database's files open for two seconds, as the worker of a page that was just left
 * does.
 */
const KEEP_FILE_OPEN = `(async () => {
  const root = await navigator.storage.getDirectory();
  const pool = await root.getDirectoryHandle('expo-sqlite');
  const { value: file } = await pool.values().next();
  const held = await file.createSyncAccessHandle();
  postMessage('held');
  setTimeout(() => held.close(), 2000);
})()`;

const refuse = (method: string) =>
  `${method} = () => Promise.reject(new DOMException('Denied', 'SecurityError'));`;

const obstacles = {
  async 'refuses its storage'(page: Page) {
    await page.context().route(/\/sqliteWorker[^/]*\.js/, async (route) => {
      const response = await route.fetch();
      const body = refuse('navigator.storage.getDirectory') + (await response.text());
      await route.fulfill({ response, body });
    });
  },
  async 'refuses the lock'(page: Page) {
    await page.addInitScript(refuse('navigator.locks.request'));
  },
  async 'never opens IndexedDB'(page: Page) {
    await page.addInitScript('indexedDB.open = () => ({})');
  },
  async 'has not closed the files of the last page yet'(page: Page) {
    const other = await page.context().newPage();
    await other.goto(`${new URL(page.url()).origin}/metadata.json`);
    await other.evaluate(async (script) => {
      const worker = new Worker(URL.createObjectURL(new Blob([script])));
      await new Promise((held) => worker.addEventListener('message', held));
    }, KEEP_FILE_OPEN);
  },
};

test.each(Object.keys(obstacles) as (keyof typeof obstacles)[])(
  'the lists appear in a browser that %s',
  async (obstacle) => {
    const { page, url } = await openApp({
      signedIn: true,
      language: 'en',
      arrange: (control) => addSession(control, { unread: 3 }),
    });
    const listed = page.getByRole('tab', { name: 'Projects 3 unread' });
    await listed.waitFor();
    await page.goto(`${url}/metadata.json`);
    // Waits until the page that was left has closed its files.
    await page.waitForTimeout(1000);
    await obstacles[obstacle](page);
    await page.goto(url);
    await listed.waitFor();
  },
);
