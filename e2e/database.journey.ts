import { expect, test } from 'vitest';
import { portChecks } from '@/platform/database/portChecks';
import { phoneApp } from './support/app';
import { DATABASE_WORKBENCH, runDatabaseTask } from './support/databaseWorkbench';

const openApp = phoneApp();

test("the browser's SQLite holds to the database port", async () => {
  const { page } = await openApp({ path: DATABASE_WORKBENCH });
  expect(await runDatabaseTask(page, 'port-checks')).toEqual(
    Object.fromEntries(portChecks.map(({ name }) => [name, 'holds'])),
  );
});

test('a write survives a reload, and a second tab waits and goes on once the first is closed', async () => {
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

test('the database opens after a first start that was cut off while it made its files', async () => {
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
