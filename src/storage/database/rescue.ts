import type { Database, SqlValue, Statements } from '@/platform/database/types';

type Row = Record<string, SqlValue>;
type ReadRows = (positions: readonly number[]) => Promise<Row[]>;

/**
 * Table name to the SQL condition for rows that exist only on this device: no service or machine could send
 * them again. `meta` tells which account they belong to.
 */
const ONLY_HERE: Record<string, string> = {
  meta: "key IN ('accountId', 'syncCacheVersion')",
  session_deletions: 'TRUE',
  sessions: "localCreationState IS NOT NULL OR userState ->> 'readSyncPending'",
};

/**
 * Tables that are of use only together. If the rows before a stored position were missing, nobody would
 * fetch them again.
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
 * These tables keep their rows when others of their group are missing, as in files of an early version:
 * each row is right by itself.
 */
const STANDING_ALONE = ['session_deletions', 'sessions', 'machines', 'projects'];

/**
 * Runs before missing tables are created anew, since the new, empty tables would pass for complete. Empties
 * the other tables of their groups, so that the service and the machines are asked for all records again.
 */
export async function emptyBrokenGroups(
  database: Statements,
  isThere: (table: string) => boolean,
): Promise<void> {
  for (const tables of GROUPS.filter((group) => !group.every(isThere))) {
    for (const table of tables) {
      if (!isThere(table) || STANDING_ALONE.includes(table)) continue;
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
  take = (read: ReadRows, positions: readonly number[]) => read(positions),
): Promise<void> {
  const known = await columnsOf(to, table);
  const columns = (await columnsOf(from, table)).filter((column) => known.includes(column));
  const read: ReadRows = (positions) =>
    from.all(
      `SELECT ${columns.join(', ')} FROM ${table}
       WHERE rowid IN (SELECT value FROM json_each(?)) AND (${condition})`,
      [JSON.stringify(positions)],
    );
  // SQLite can read the positions from an index, also those of damaged rows.
  const found = await from.all<{ position: number }>(`SELECT rowid AS position FROM ${table}`);
  const positions = found.map(({ position }) => position);
  // `meta` describes the target itself and stays. Other records are newer in the source.
  const conflict = table === 'meta' ? 'IGNORE' : 'REPLACE';
  for (let start = 0; start < positions.length; start += PAGE) {
    const rows = await take(read, positions.slice(start, start + PAGE));
    await to.run(
      `INSERT OR ${conflict} INTO ${table} (${columns.join(', ')})
       SELECT ${columns.map((_, index) => `value ->> ${index}`).join(', ')} FROM json_each(?)`,
      [JSON.stringify(rows.map((row) => columns.map((column) => row[column])))],
    );
  }
}

/** Reads a page of rows. If that fails, reads each row by itself, so that only damaged rows are lost. */
async function takeWhatIsLeft(read: ReadRows, positions: readonly number[]): Promise<Row[]> {
  try {
    return await read(positions);
  } catch {
    const rows: Row[] = [];
    for (const position of positions) rows.push(...(await read([position]).catch(() => [])));
    return rows;
  }
}

const leaveBehind = (what: string) => (error: unknown) =>
  console.warn(`[db] ${what} could not be copied`, error);

/** For a database that gets all other records from the service. */
export async function copyWhatIsOnlyHere(from: Database, to: Database): Promise<void> {
  for (const [table, condition] of Object.entries(ONLY_HERE)) {
    await to
      .transaction((statements) => copyTable(from, statements, table, condition, takeWhatIsLeft))
      .catch(leaveBehind(table));
  }
}

/** For a database that replaces `from`. */
export async function copyEverything(from: Database, to: Database): Promise<void> {
  for (const tables of GROUPS) {
    await to
      .transaction(async (statements) => {
        for (const table of tables) await copyTable(from, statements, table);
      })
      .catch(leaveBehind(tables.join(', ')));
  }
}
