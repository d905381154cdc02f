import type { Statements } from '@/platform/database/types';
import { emptyBrokenGroups } from '@/storage/database/rescue';
import type { TableColumns } from '@/storage/database/tableColumns';

interface Table {
  columns: TableColumns;
  /** The keys that span several columns. */
  keys?: readonly string[];
}

/** The parts of a database file, by their names. */
export interface Schema {
  tables: Readonly<Record<string, Table>>;
  /** "table (columns)" */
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
  held: ReadonlyMap<string, readonly string[]>,
  schema: Schema,
): Promise<void> {
  const missing = <Part>(parts: Readonly<Record<string, Part>> = {}) =>
    Object.entries(parts).filter(([name]) => !held.has(name));
  const retired = Object.entries(schema.retired ?? {}).filter(([name]) => held.has(name));

  const tables = [
    ...retired.map(([name, kind]) => `DROP ${kind} ${name};`),
    ...missing(schema.tables).map(([name, table]) => createTable(name, table)),
  ];
  const columns = Object.entries(schema.tables).flatMap(([table, { columns }]) =>
    Object.entries(columns)
      .filter(([name]) => held.get(table)?.includes(name) === false)
      .map((column) => `ALTER TABLE ${table} ADD COLUMN ${column.join(' ')}`),
  );
  const indexes = [
    ...missing(schema.indexes).map(([name, on]) => `CREATE INDEX ${name} ON ${on};`),
    ...missing(schema.uniqueIndexes).map(([name, on]) => `CREATE UNIQUE INDEX ${name} ON ${on};`),
  ];

  if (tables.length > 0) await database.exec(tables.join('\n'));
  for (const column of columns) await database.exec(column).catch(() => {});
  // Indexes come last, because some of their columns may have been added just now.
  if (indexes.length > 0) await database.exec(indexes.join('\n'));
}

/**
 * Brings a file of any earlier version, or an empty one, up to date. There is no version number: one query
 * tells which tables, columns and indexes the file has, and the missing ones are created.
 */
export async function completeSchema(
  database: Statements,
  schemas: readonly Schema[],
): Promise<void> {
  const held = await readParts(database);
  await emptyBrokenGroups(database, (table) => held.has(table));
  for (const schema of schemas) await addMissing(database, held, schema);
}
