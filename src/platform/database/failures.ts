import type { DatabaseDriver } from './types';

/** Errors are recognised by SQLite's own message, the only part that every SQLite library passes on. */
const says = (words: RegExp) => (error: unknown) => words.test(String(error));

/**
 * Whether the disk is full or doesn't answer (SQLite's codes 10, 13 and 14). Phones have their own message
 * for a file that can't be opened, and browsers for storage that is refused.
 */
export const isDiskFailure = says(
  /disk I\/O error|database or disk is full|(unable to|Could not) open database|QuotaExceeded/,
);

/**
 * Whether SQLite reports a damaged file (codes 11 and 26). SQLite may have misread an intact file, so only
 * a check of the file is certain.
 */
export const isDamagedFile = says(
  /database disk image is malformed|malformed database schema|file is not a database|unsupported file format/,
);

/** Checks the whole file. Throws if the disk fails. */
export async function isIntact(file: Pick<DatabaseDriver, 'all'>): Promise<boolean> {
  try {
    const [finding] = await file.all<object>('PRAGMA integrity_check(1)', []);
    return Object.values(finding ?? {})[0] === 'ok';
  } catch (error) {
    if (isDamagedFile(error)) return false;
    throw error;
  }
}
