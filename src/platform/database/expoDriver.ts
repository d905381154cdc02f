import type { SQLiteDatabase } from 'expo-sqlite';
import type { DatabaseDriver, SqlValue } from './types';

/** Only the asynchronous calls: in a browser the synchronous ones break on longer results. */
export function createExpoDriver(connection: SQLiteDatabase): DatabaseDriver {
  return {
    exec: (script) => connection.execAsync(script),
    run: async (sql, parameters) => (await connection.runAsync(sql, [...parameters])).changes,
    all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
      connection.getAllAsync<Row>(sql, [...parameters]),
    close: () => connection.closeAsync(),
  };
}
