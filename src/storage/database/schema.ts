import type { Statements } from '@/platform/database/types';
import type { TableColumns } from '@/storage/database/tableColumns';

interface Table {
  columns: TableColumns;
  /** SQL of the keys that consist of several columns. */
  keys?: readonly string[];
  /** SQL that runs before columns are added to the table of an earlier version. */
  beforeNewColumns?: string;
}

/** The tables and indexes that a database file should have, by their names. */
export interface Schema {
  tables: Readonly<Record<string, Table>>;
  /** The values are written as "table (columns)". */
  indexes: Readonly<Record<string, string>>;
  uniqueIndexes?: Readonly<Record<string, string>>;
  /** Tables and indexes of earlier versions, to be dropped. */
  retired?: Readonly<Record<string, 'TABLE' | 'INDEX'>>;
}

const createTable = (name: string, { columns, keys = [] }: Table): string => {
  const definitions = Object.entries(columns).map((column) => column.join(' '));
  return `CREATE TABLE ${name} (${[...definitions, ...keys].join(', ')});`;
};

/** All tables and indexes of the file, with the columns of the tables. */
export const SELECT_PARTS = `
  SELECT name, (SELECT json_group_array(name) FROM pragma_table_info(part.name)) AS columns
  FROM sqlite_master AS part`;

async function readParts(database: Statements): Promise<Map<string, string[]>> {
  const parts = await database.all<{ name: string; columns: string }>(SELECT_PARTS);
  return new Map(parts.map(({ name, columns }) => [name, JSON.parse(columns)]));
}

async function addMissing(
  database: Statements,
  existing: ReadonlyMap<string, readonly string[]>,
  schema: Schema,
): Promise<void> {
  const missing = <Part>(parts: Readonly<Record<string, Part>> = {}) =>
    Object.entries(parts).filter(([name]) => !existing.has(name));
  const retired = Object.entries(schema.retired ?? {}).filter(([name]) => existing.has(name));

  const tables = [
    ...retired.map(([name, kind]) => `DROP ${kind} ${name};`),
    ...missing(schema.tables).map(([name, table]) => createTable(name, table)),
  ];
  const columns = Object.entries(schema.tables).flatMap(
    ([table, { columns, beforeNewColumns }]) => {
      const added = Object.entries(columns)
        .filter(([name]) => existing.get(table)?.includes(name) === false)
        .map((column) => `ALTER TABLE ${table} ADD COLUMN ${column.join(' ')}`);
      return beforeNewColumns && added.length > 0 ? [beforeNewColumns, ...added] : added;
    },
  );
  const indexes = [
    ...missing(schema.indexes).map(([name, on]) => `CREATE INDEX ${name} ON ${on};`),
    ...missing(schema.uniqueIndexes).map(([name, on]) => `CREATE UNIQUE INDEX ${name} ON ${on};`),
  ];

  if (tables.length > 0) await database.exec(tables.join('\n'));
  // Adding a column fails if another connection has just added it. The table is then complete all the same.
  for (const column of columns) await database.exec(column).catch(() => {});
  // Indexes come last, because some of their columns may have been added just now.
  if (indexes.length > 0) await database.exec(indexes.join('\n'));
}

/**
 * Creates the tables, columns and indexes that a file lacks. Works for a new file and for a file of any
 * earlier version, so that no version number is needed.
 */
export async function completeSchema(
  database: Statements,
  schemas: readonly Schema[],
): Promise<void> {
  const existing = await readParts(database);
  for (const schema of schemas) await addMissing(database, existing, schema);
}
