import type { DatabaseDriver, SqlValue } from '@/platform/database/types';
import { connect, openedAhead, startWorker } from '@/platform/database/worker/startWorker';
import {
  DATABASE_FILE,
  DATABASE_SETTINGS,
  FIRST_QUESTIONS,
} from '@/storage/database/firstQuestions';

/** The app uses these functions with their state, so that it finds the opened database. */
export * from '@/platform/database/worker/startWorker';

const IS_READING = /^\s*(SELECT|PRAGMA)\b/i;

/**
 * Sends the settings and the first queries at once. When the app later runs the same queries, it gets these
 * answers, unless something was written before.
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
 * Runs in the page's head: opens the database and reads the first lists while the browser is still reading
 * the app. If the file lacks a table or column, some queries fail here, and the app runs them again.
 */
export async function openAhead(workerUrl: string): Promise<void> {
  // In a native shell the page gets the lists from the shell, and reads only conversations from the file.
  if ('vantorelDesktop' in globalThis) return;
  const call = await startWorker(() => new Worker(workerUrl));
  if (!call) return;
  openedAhead.set(DATABASE_FILE, askAhead(connect(call, DATABASE_FILE)));
}
