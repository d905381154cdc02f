import type { SQLiteDatabase, SQLiteExecuteAsyncResult, SQLiteStatement } from 'expo-sqlite';
import type { DatabaseDriver, SqlValue } from './types';

const KEPT_STATEMENTS = 50;

/**
 * After a failed statement, `finalizeAsync` fails too. This second error is ignored, because it would hide
 * the first one, which names the cause.
 */
const end = (statement: SQLiteStatement) => statement.finalizeAsync().catch(() => {});

/**
 * Preparing a statement takes a message to another thread and back. So each statement is prepared once, and
 * kept for the next calls.
 */
export function createExpoDriver(connection: SQLiteDatabase): DatabaseDriver {
  /** Prepared statements by their text. The least recently used one comes first. */
  const prepared = new Map<string, SQLiteStatement>();

  async function execute<Row>(sql: string, parameters: readonly SqlValue[]) {
    const statement = prepared.get(sql) ?? (await connection.prepareAsync(sql));
    prepared.delete(sql);
    try {
      const execution: SQLiteExecuteAsyncResult<Row> = await statement.executeAsync([
        ...parameters,
      ]);
      // Always reads all rows: a kept statement that is not finished would keep the file locked.
      const rows = await execution.getAllAsync();
      prepared.set(sql, statement);
      return { rows, changes: execution.changes };
    } catch (error) {
      await end(statement);
      throw error;
    } finally {
      const [oldest] = prepared;
      if (oldest && prepared.size > KEPT_STATEMENTS) {
        prepared.delete(oldest[0]);
        void end(oldest[1]);
      }
    }
  }

  return {
    exec: (script) => connection.execAsync(script),
    run: async (sql, parameters) => (await execute(sql, parameters)).changes,
    all: async <Row>(sql: string, parameters: readonly SqlValue[]) =>
      (await execute<Row>(sql, parameters)).rows,
    close: () => connection.closeAsync(),
  };
}
