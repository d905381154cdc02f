import type { Reader } from '@/model/read/fields';
import type { Database, SqlValue, Statements } from '@/platform/database/types';
import { withWrite, withWriteTransaction } from '@/storage/database/database';
import { fromJson } from '@/storage/database/fromJson';

/** Leaves out rows that can't be read. The service sends their records again. */
export const readPayloads = <Value>(
  rows: readonly { payload: string }[],
  reader: Reader<Value>,
): Value[] => rows.flatMap((row) => reader(fromJson(row.payload)) ?? []);

export async function deleteRows(
  statements: Statements,
  tables: readonly string[],
  condition: string,
  parameters: SqlValue[],
): Promise<void> {
  for (const table of tables) {
    await statements.run(`DELETE FROM ${table} WHERE ${condition}`, parameters);
  }
}

/** `write` runs one statement, `change` several in one transaction. */
export const createWriter = (opener: () => Promise<Database>) => ({
  async write(sql: string, parameters: SqlValue[]): Promise<void> {
    const connection = await opener();
    await withWrite(() => connection.run(sql, parameters));
  },
  async change(operation: (statements: Statements) => Promise<unknown>): Promise<void> {
    await withWriteTransaction(await opener(), operation);
  },
});
