/** SQLite's own words are the one thing that every binding hands on with its errors. */
const says = (words: RegExp) => (error: unknown) => words.test(String(error));

/** The disk is full, or does not answer: SQLite's codes 10, 13 and 14, and a browser's own word. */
export const isDiskFailure = says(
  /disk I\/O error|database or disk is full|unable to open database file|QuotaExceeded/,
);

/** Codes 11 and 26: nothing of this file can be relied on any more. */
export const isDamagedFile = says(/database disk image is malformed|file is not a database/);
