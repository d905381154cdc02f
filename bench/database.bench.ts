import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test, vi } from 'vitest';
import {
  type Timings,
  timeMessages,
  timePlainReload,
  timeReload,
} from '@/workbench/databaseTimings';
import { phoneApp } from '../e2e/app';
import { DATABASE_WORKBENCH, runDatabaseTask } from '../e2e/databaseWorkbench';
import { type Measurement, median, report } from './report';

const openApp = phoneApp();

interface Timers {
  messages: typeof timeMessages;
  reload: () => Promise<number>;
  plainReload: () => Promise<number>;
}

function compare(
  what: string,
  timings: Timings,
  aim: { ms: number } | { times: number },
): Measurement {
  const [ours, plain] = [median(timings.ours), median(timings.plain)];
  return {
    what,
    result: `${ours.toFixed(1)} ms, ${(ours / plain).toFixed(1)} times plain SQLite`,
    ...('ms' in aim
      ? { aim: `under ${aim.ms} ms`, reached: ours < aim.ms }
      : { aim: `within ${aim.times} times`, reached: ours <= aim.times * plain }),
  };
}

async function measure(title: string, timers: Timers): Promise<void> {
  const { store, read } = await timers.messages();
  const reload: Timings = { ours: [], plain: [] };
  for (let turn = 0; turn < 7; turn += 1) {
    reload.ours.push(await timers.reload());
    reload.plain.push(await timers.plainReload());
  }
  report(title, [
    compare('10,000 messages stored in one batch', store, { times: 3 }),
    compare('The newest 50 of 100,000 messages read', read, { ms: 5 }),
    compare('Reload to the first 50 of 1,000 sessions', reload, { ms: 150 }),
  ]);
}

test('the local database in Node', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'bench-'));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  vi.stubEnv('DATABASE_DIRECTORY', directory);
  await measure('Local database, Node', {
    messages: timeMessages,
    reload: timeReload,
    plainReload: timePlainReload,
  });
});

test('the local database in a browser', async () => {
  const { page } = await openApp({ path: DATABASE_WORKBENCH });
  const afterReload = async (task: 'time-reload' | 'time-plain-reload') => {
    await page.reload();
    return runDatabaseTask(page, task);
  };
  await measure('Local database, browser', {
    messages: () => runDatabaseTask(page, 'time-messages'),
    reload: () => afterReload('time-reload'),
    plainReload: () => afterReload('time-plain-reload'),
  });
});
