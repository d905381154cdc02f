import type { DatabaseDriver, SqlValue } from '@/platform/database/types';
import { connect, openedAhead, startWorker } from '@/platform/database/worker/startWorker';
import {
  DATABASE_FILE,
  DATABASE_SETTINGS,
  FIRST_QUESTIONS,
} from '@/storage/database/firstQuestions';

/** The app goes on with these, in the state in which they are here. */
export * from '@/platform/database/worker/startWorker';

const IS_READING = /^\s*(SELECT|PRAGMA)\b/i;

/**
 * Prepares the connection and asks the first questions at once. Whoever asks the same gets what has come
 * of it, until something is written.
 */
function askAhead(driver: DatabaseDriver): DatabaseDriver {
  const isSet = driver.exec(DATABASE_SETTINGS).then(
    () => true,
    () => false,
  );
  const answers = new Map(
    FIRST_QUESTIONS.map((sql) => [sql, driver.all(sql, []).catch(() => null)] as const),
  );
  const note = (sql: string) => {
    if (!IS_READING.test(sql)) answers.clear();
  };
  return {
    async exec(script) {
      note(script);
      if (script !== DATABASE_SETTINGS || !(await isSet)) await driver.exec(script);
    },
    run(sql, parameters) {
      note(sql);
      return driver.run(sql, parameters);
    },
    async all<Row>(sql: string, parameters: readonly SqlValue[]) {
      note(sql);
      const rows = await answers.get(sql);
      return (rows as Row[] | null | undefined) ?? driver.all<Row>(sql, parameters);
    },
    close: driver.close,
  };
}

/**
 * For the page's head: opens the database and reads the first lists while the browser is still reading
 * the app. A file that lacks something fails some of it, and the app asks again.
 */
export async function openAhead(workerUrl: string): Promise<void> {
  // A native shell tells the lists itself; of the file, which it writes, only conversations are read.
  if ('vantorelDesktop' in globalThis) return;
  const call = await startWorker(() => new Worker(workerUrl));
  if (!call) return;
  openedAhead.set(DATABASE_FILE, askAhead(connect(call, DATABASE_FILE)));
}
