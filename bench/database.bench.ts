import { test, vi } from 'vitest';
import {
  type Timings,
  timeMessages,
  timePlainReload,
  timeReload,
} from '@/workbench/databaseTimings';
import { DATABASE_WORKBENCH, runDatabaseTask } from '../e2e/support/databaseWorkbench';
import { browserOnDisk, temporaryDirectory } from './browserOnDisk';
import { type Measurement, median, report } from './report';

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

const compareMessages = ({ store, read }: Awaited<ReturnType<typeof timeMessages>>) => [
  compare('10,000 messages stored in one batch', store, { times: 3 }),
  compare('The newest 50 of 100,000 messages read', read, { ms: 5 }),
];

async function compareReloads(
  what: string,
  ours: () => Promise<number>,
  plain: () => Promise<number>,
): Promise<Measurement> {
  const timings: Timings = { ours: [], plain: [] };
  for (let round = 0; round < 7; round += 1) {
    timings.ours.push(await ours());
    timings.plain.push(await plain());
  }
  return compare(what, timings, { ms: 150 });
}

const RELOAD = 'Reload to the first 50 of 1,000 sessions';

test('the local database in Node', async () => {
  vi.stubEnv('DATABASE_DIRECTORY', temporaryDirectory());
  report('Local database, Node', [
    ...compareMessages(await timeMessages()),
    await compareReloads(RELOAD, timeReload, timePlainReload),
  ]);
});

test('the local database in a browser', async () => {
  const { page, url } = await browserOnDisk();
  await page.goto(url + DATABASE_WORKBENCH);
  const ours = () => runDatabaseTask(page, 'time-reload');
  const plain = () => runDatabaseTask(page, 'time-plain-reload');
  const inNewPage = (task: () => Promise<number>) => () => page.reload().then(task);
  report('Local database, browser', [
    ...compareMessages(await runDatabaseTask(page, 'time-messages')),
    await compareReloads(RELOAD, inNewPage(ours), inNewPage(plain)),
    await compareReloads("The same without the start of SQLite's worker", ours, plain),
  ]);
});
