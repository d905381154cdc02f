/** SQLite's own words are the one thing that every binding hands on with its errors. */
const says = (words: RegExp) => (error: unknown) => words.test(String(error));

/**
 * The disk is full, or does not answer: SQLite's codes 10, 13 and 14, for which a phone has words of its
 * own when it opens a file, and so has a browser: there the whole storage can be refused.
 */
export const isDiskFailure = says(
  /disk I\/O error|database or disk is full|(unable to|Could not) open database|QuotaExceeded/,
);

/** Codes 11 and 26. Only a check of the file tells whether it is: SQLite may have misread it. */
export const isDamagedFile = says(
  /database disk image is malformed|malformed database schema|file is not a database/,
);
