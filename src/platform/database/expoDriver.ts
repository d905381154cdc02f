import type { SQLiteDatabase, SQLiteExecuteAsyncResult } from 'expo-sqlite';
import type { DatabaseDriver, SqlValue } from './types';

/** Only the asynchronous calls: in a browser the synchronous ones break on longer results. */
export function createExpoDriver(connection: SQLiteDatabase): DatabaseDriver {
  async function execute<Row, Result>(
    sql: string,
    parameters: readonly SqlValue[],
    read: (execution: SQLiteExecuteAsyncResult<Row>) => Result | Promise<Result>,
  ): Promise<Result> {
    const statement = await connection.prepareAsync(sql);
    try {
      return await read(await statement.executeAsync<Row>([...parameters]));
    } finally {
      // After a failed statement this fails too, and its error would hide the one that says why.
      await statement.finalizeAsync().catch(() => {});
    }
  }

  return {
    exec: (script) => connection.execAsync(script),
    run: (sql, parameters) => execute(sql, parameters, ({ changes }) => changes),
    all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
      execute<Row, Row[]>(sql, parameters, (execution) => execution.getAllAsync()),
    close: () => connection.closeAsync(),
  };
}
