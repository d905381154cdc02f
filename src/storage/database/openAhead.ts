import type { DatabaseDriver, SqlValue } from '@/platform/database/types';
import { connect, openedAhead, startWorker } from '@/platform/database/worker/startWorker';
import { readCopies } from '@/platform/lastingStore/indexedCopies';
import { DATABASE_FILE, DATABASE_SETTINGS, FIRST_QUERIES } from '@/storage/database/firstQueries';

/**
 * The app and this script are separate bundles. The app gets these functions from this script and not from a
 * copy of its own, because only this script's copy knows what was opened and read.
 */
export * from '@/platform/database/worker/startWorker';
export * from '@/platform/lastingStore/indexedCopies';

const IS_READING = /^\s*(SELECT|PRAGMA)\b/i;

/**
 * Runs the settings and the first queries immediately. When the app later runs the same queries, it gets the
 * stored answers. The first write drops these answers, because they may be out of date after it.
 */
function queryAhead(driver: DatabaseDriver): DatabaseDriver {
  const settingsWorked = driver.exec(DATABASE_SETTINGS).then(
    () => true,
    () => false,
  );
  const answers = new Map(
    FIRST_QUERIES.map((sql) => [sql, driver.all(sql, []).catch(() => null)] as const),
  );
  const dropAnswersIfWriting = (sql: string) => {
    if (!IS_READING.test(sql)) answers.clear();
  };
  return {
    async exec(script) {
      dropAnswersIfWriting(script);
      if (script !== DATABASE_SETTINGS || !(await settingsWorked)) await driver.exec(script);
    },
    run(sql, parameters) {
      dropAnswersIfWriting(sql);
      return driver.run(sql, parameters);
    },
    async all<Row>(sql: string, parameters: readonly SqlValue[]) {
      dropAnswersIfWriting(sql);
      const rows = await answers.get(sql);
      return (rows as Row[] | null | undefined) ?? driver.all<Row>(sql, parameters);
    },
    close: driver.close,
  };
}

/**
 * Runs in the page's head: opens the database, and reads the first lists and the person's unsent texts while the
 * browser is still reading the app. If the file lacks a table or column, some queries fail here, and the app runs
 * them again.
 */
export async function openAhead(workerUrl: string): Promise<void> {
  // In a native shell the lists come from the shell, so reading them here would be useless.
  if ('vantorelDesktop' in globalThis) return;
  const call = await startWorker(() => new Worker(workerUrl));
  if (!call) return;
  readCopies().catch(() => {});
  openedAhead.set(DATABASE_FILE, queryAhead(connect(call, DATABASE_FILE)));
}
