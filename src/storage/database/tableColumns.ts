import type { SqlValue, Statements } from '@/platform/database/types';

/** Column name to its SQL definition, in the order in which rows are written. */
export type TableColumns = Readonly<Record<string, string>>;

export const createTable = (table: string, columns: TableColumns, constraints = ''): string =>
  `CREATE TABLE IF NOT EXISTS ${table} (
    ${Object.entries(columns)
      .map((column) => column.join(' '))
      .join(', ')}${constraints && `, ${constraints}`}
  );`;

/** The columns of one JSON array inside a `json_each` over rows. */
export const selectJsonRow = (columns: TableColumns): string =>
  Object.keys(columns)
    .map((_, index) => `value ->> ${index}`)
    .join(', ');

const rowsAsText = (rows: readonly unknown[]): string =>
  rows
    .map((row) => JSON.stringify(row))
    .sort()
    .join();

/** Whether a query has found just these rows, in any order. Most lists bring nothing new. */
export const areSameRows = (found: readonly object[], rows: readonly SqlValue[][]): boolean =>
  rowsAsText(found.map(Object.values)) === rowsAsText(rows);

/**
 * Brings tables written by earlier versions up to date. There is no version number: whatever
 * column a file lacks, it gains with its default.
 */
export async function addMissingColumns(
  database: Statements,
  tables: Readonly<Record<string, TableColumns>>,
): Promise<void> {
  const found = await database.all<{ tableName: string; columnName: string }>(
    `SELECT tables.value AS tableName, columns.name AS columnName
     FROM json_each(?) AS tables, pragma_table_info(tables.value) AS columns`,
    [JSON.stringify(Object.keys(tables))],
  );
  const present = new Set(found.map((column) => `${column.tableName}.${column.columnName}`));
  for (const [table, columns] of Object.entries(tables)) {
    for (const [name, definition] of Object.entries(columns)) {
      if (present.has(`${table}.${name}`)) continue;
      await database.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`).catch(() => {});
    }
  }
}
