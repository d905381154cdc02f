import type { DatabaseDriver, SqlValue } from '@/platform/database/types';

/**
 * "full" can be read but not changed. "gone" can't be read either, as after the browser has deleted the
 * site's data.
 */
export type DiskState = 'good' | 'full' | 'gone';

const WORKS_ON_FULL_DISK = /^\s*(SELECT|PRAGMA|BEGIN|ROLLBACK|SAVEPOINT|RELEASE)\b/i;

/**
 * The driver of a file on a disk that can fail. After a failure, the driver drops the transaction, as
 * SQLite does.
 */
export function onDisk(driver: DatabaseDriver, state: () => DiskState): DatabaseDriver {
  let isInTransaction = false;

  async function run<Result>(sql: string, work: () => Promise<Result>): Promise<Result> {
    if (state() === 'gone') {
      isInTransaction = false;
      await driver.exec('ROLLBACK').catch(() => {});
      throw new Error('disk I/O error');
    }
    const isEnd = /^\s*COMMIT/i.test(sql);
    if (state() === 'full' && (isEnd || !(isInTransaction || WORKS_ON_FULL_DISK.test(sql)))) {
      if (isEnd) await driver.exec('ROLLBACK');
      isInTransaction = false;
      throw new Error('database or disk is full');
    }
    const result = await work();
    if (/\bBEGIN\b/i.test(sql)) isInTransaction = true;
    if (isEnd || /^\s*ROLLBACK\s*$/i.test(sql)) isInTransaction = false;
    return result;
  }

  return {
    exec: (script) => run(script, () => driver.exec(script)),
    run: (sql, parameters) => run(sql, () => driver.run(sql, parameters)),
    all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
      run(sql, () => driver.all<Row>(sql, parameters)),
    close: () => driver.close(),
  };
}
