import type { Database, SqlValue, Statements } from '@/platform/database/types';

type Row = Record<string, SqlValue>;
type ReadRows = (rowIds: readonly number[]) => Promise<Row[]>;

/**
 * Table name to the SQL condition for rows that no service or machine could send again. The entries in `meta`
 * tell which account these rows belong to, and which version of the stored data they have.
 */
const ONLY_HERE: Record<string, string> = {
  meta: "key IN ('accountId', 'syncCacheVersion')",
  session_deletions: 'TRUE',
  sessions: `localCreationState IS NOT NULL OR userState ->> 'readSyncPending'
    OR userState ->> 'waiting' IS NOT NULL`,
};

/**
 * The tables of a group are only of use together. For example, one table has a list's rows, and another how
 * far the list was fetched. If only the rows were missing, nobody would fetch them again.
 */
const GROUPS = [
  ['meta', 'session_deletions', 'sessions', 'machines', 'projects'],
  ['personal_session_published_index'],
  [
    'personal_session_body_state',
    'personal_session_messages',
    'personal_session_message_tombstones',
  ],
  ['room_summaries', 'room_join_requests'],
  ['room_messages', 'room_members', 'room_sync_state'],
  ['agent_workspaces', 'agent_private_configs', 'agent_session_links'],
];

/**
 * Exceptions: these tables keep their rows even if another table of their group is missing, because each row
 * is complete by itself. Files of an early version lack some of the tables.
 */
const INDEPENDENT = ['session_deletions', 'sessions', 'machines', 'projects'];

/**
 * If a table is missing, empties the other tables of its group, so that all their records are fetched again.
 * Call this before the missing tables are created, because it can't tell a new table from a complete one.
 */
export async function emptyBrokenGroups(
  database: Statements,
  exists: (table: string) => boolean,
): Promise<void> {
  for (const tables of GROUPS.filter((group) => !group.every(exists))) {
    for (const table of tables) {
      if (!exists(table) || INDEPENDENT.includes(table)) continue;
      await database.run(`DELETE FROM ${table} WHERE NOT (${ONLY_HERE[table] ?? 'FALSE'})`);
    }
  }
}

const PAGE = 500;

async function columnsOf(database: Pick<Statements, 'all'>, table: string): Promise<string[]> {
  const columns = await database.all<{ name: string }>('SELECT name FROM pragma_table_info(?)', [
    table,
  ]);
  return columns.map(({ name }) => name);
}

async function copyTable(
  from: Database,
  to: Statements,
  table: string,
  condition = 'TRUE',
  readPage = (read: ReadRows, rowIds: readonly number[]) => read(rowIds),
): Promise<void> {
  const known = await columnsOf(to, table);
  const columns = (await columnsOf(from, table)).filter((column) => known.includes(column));
  const read: ReadRows = (rowIds) =>
    from.all(
      `SELECT ${columns.join(', ')} FROM ${table}
       WHERE rowid IN (SELECT value FROM json_each(?)) AND (${condition})`,
      [JSON.stringify(rowIds)],
    );
  // SQLite can read the row ids from an index, even those of damaged rows.
  const found = await from.all<{ rowId: number }>(`SELECT rowid AS rowId FROM ${table}`);
  const rowIds = found.map(({ rowId }) => rowId);
  // The target keeps its own entries in `meta`. In all other tables, the rows of `from` are newer.
  const conflict = table === 'meta' ? 'IGNORE' : 'REPLACE';
  for (let start = 0; start < rowIds.length; start += PAGE) {
    const rows = await readPage(read, rowIds.slice(start, start + PAGE));
    await to.run(
      `INSERT OR ${conflict} INTO ${table} (${columns.join(', ')})
       SELECT ${columns.map((_, index) => `value ->> ${index}`).join(', ')} FROM json_each(?)`,
      [JSON.stringify(rows.map((row) => columns.map((column) => row[column])))],
    );
  }
}

/** Reads a page of rows. If that fails, reads each row by itself, so that only damaged rows are lost. */
async function readIntactRows(read: ReadRows, rowIds: readonly number[]): Promise<Row[]> {
  try {
    return await read(rowIds);
  } catch {
    const rows: Row[] = [];
    for (const rowId of rowIds) rows.push(...(await read([rowId]).catch(() => [])));
    return rows;
  }
}

const logNotCopied = (what: string) => (error: unknown) =>
  console.warn(`[db] ${what} could not be copied`, error);

/** Copies the rows that exist only on this device. All others are fetched again. */
export async function copyWhatIsOnlyHere(from: Database, to: Database): Promise<void> {
  for (const [table, condition] of Object.entries(ONLY_HERE)) {
    await to
      .transaction((statements) => copyTable(from, statements, table, condition, readIntactRows))
      .catch(logNotCopied(table));
  }
}

/** Copies all tables, but leaves out the groups that can't be read completely. */
export async function copyEverything(from: Database, to: Database): Promise<void> {
  for (const tables of GROUPS) {
    await to
      .transaction(async (statements) => {
        for (const table of tables) await copyTable(from, statements, table);
      })
      .catch(logNotCopied(tables.join(', ')));
  }
}
