import type { DatabaseDriver } from './types';

/** One statement restores the changed rows among this many neighbouring positions. */
const PAGE = 500;

/** With `recursive_triggers`, the delete trigger also runs for rows that `REPLACE` removes. */
const WATCH = `
  PRAGMA temp_store = MEMORY; PRAGMA recursive_triggers = ON;
  CREATE TEMP TABLE IF NOT EXISTS changed_rows (
    name TEXT, position INTEGER, PRIMARY KEY (name, position)
  ) WITHOUT ROWID;`;

/**
 * Ends what `watchRows` has begun: when `temp_store` changes, SQLite drops all temporary tables and their
 * triggers.
 */
export const UNWATCH_ROWS = 'PRAGMA recursive_triggers = OFF; PRAGMA temp_store = DEFAULT';

/**
 * Returns a script, to be run outside a transaction. The script creates triggers that write the position
 * (`rowid`) of each changed row into `changed_rows`, if it is not there yet. The triggers check this
 * themselves instead of using `OR IGNORE`, because SQLite would replace `IGNORE` by the conflict rule of the
 * statement that has started the trigger.
 */
export async function watchRows(driver: DatabaseDriver): Promise<string> {
  const tables = await driver.all<{ name: string }>(
    "SELECT name FROM main.sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
    [],
  );
  const events = { INSERT: 'NEW', UPDATE: 'NEW', DELETE: 'OLD' };
  const triggers = tables.flatMap(({ name }) =>
    Object.entries(events).map(
      ([event, row]) => `
        CREATE TEMP TRIGGER IF NOT EXISTS "${event} ${name}" AFTER ${event} ON main."${name}"
        BEGIN
          INSERT INTO changed_rows SELECT '${name}', ${row}.rowid WHERE NOT EXISTS (
            SELECT 1 FROM changed_rows WHERE name = '${name}' AND position = ${row}.rowid);
        END;`,
    ),
  );
  return WATCH + triggers.join('');
}

/**
 * Returns a few statements for each table. If they are run after a rollback, all changed rows get back the
 * content that they have now.
 */
export async function changedRows(driver: DatabaseDriver): Promise<[string, string[]][]> {
  const removals: [string, string[]][] = [];
  const additions: [string, string[]][] = [];
  const changed = await driver.all<{ name: string; columns: string; positions: string }>(
    `SELECT name, json_group_array(position) AS positions,
       (SELECT group_concat('"' || name || '"') FROM pragma_table_info(changed_rows.name)) AS columns
     FROM changed_rows GROUP BY name, position / ${PAGE}`,
    [],
  );
  for (const { name, columns, positions } of changed) {
    removals.push([
      `DELETE FROM "${name}" WHERE rowid IN (SELECT value FROM json_each(?))`,
      [positions],
    ]);
    const [page] = await driver.all<{ rows: string }>(
      `SELECT json_group_array(json_array(rowid, ${columns})) AS rows FROM "${name}"
       WHERE rowid IN (SELECT value FROM json_each(?))`,
      [positions],
    );
    const values = columns.split(',').map((_, index) => `value ->> ${index + 1}`);
    additions.push([
      `INSERT INTO "${name}" (rowid, ${columns})
       SELECT value ->> 0, ${values.join(', ')} FROM json_each(?)`,
      [page?.rows ?? '[]'],
    ]);
  }
  // All removals come first. Otherwise an added row could have the same unique value as a row that is still to
  // be removed.
  return [...removals, ...additions];
}
