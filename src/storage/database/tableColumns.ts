import type { SqlValue } from '@/platform/database/types';

/** Column name to its SQL definition, in the order in which rows are written. */
export type TableColumns = Readonly<Record<string, string>>;

/** SQL that selects the columns from `json_each(?)`, where the parameter is a JSON array of row arrays. */
export const selectJsonRow = (columns: TableColumns): string =>
  Object.keys(columns)
    .map((_, index) => `value ->> ${index}`)
    .join(', ');

const rowsAsText = (rows: readonly unknown[]): string =>
  rows
    .map((row) => JSON.stringify(row))
    .sort()
    .join();

/** Whether `found` and `rows` are the same, in any order. Most lists have not changed and need no write. */
export const areSameRows = (found: readonly object[], rows: readonly SqlValue[][]): boolean =>
  rowsAsText(found.map(Object.values)) === rowsAsText(rows);
