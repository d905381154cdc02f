import type { SqlValue } from '@/platform/database/types';

/** Column name to its SQL definition, in the order in which rows are written. */
export type TableColumns = Readonly<Record<string, string>>;

/** Reads the columns of a row in a `json_each` over rows, each of which is a JSON array. */
export const selectJsonRow = (columns: TableColumns): string =>
  Object.keys(columns)
    .map((_, index) => `value ->> ${index}`)
    .join(', ');

const rowsAsText = (rows: readonly unknown[]): string =>
  rows
    .map((row) => JSON.stringify(row))
    .sort()
    .join();

/** Whether both have the same rows, in any order. Most lists bring nothing new and need no write. */
export const areSameRows = (found: readonly object[], rows: readonly SqlValue[][]): boolean =>
  rowsAsText(found.map(Object.values)) === rowsAsText(rows);
