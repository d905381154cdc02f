import { keyedQueue } from '@/model/async/keyedQueue';
import { type HeldChanges, holdChanges } from './heldChanges';
import type { Database, DatabaseDriver, OnHolding, SqlValue, Statements } from './types';

type Enqueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

function createQueue(): Enqueue {
  const queue = keyedQueue<'connection'>();
  return (task) => queue.run('connection', task);
}

function queuedStatements(connection: HeldChanges, enqueue: Enqueue): Statements {
  return {
    exec: (script) => enqueue(() => connection.exec(script)),
    run: (sql, parameters = []) => enqueue(() => connection.run(sql, parameters)),
    all: <Row>(sql: string, parameters: readonly SqlValue[] = []) =>
      enqueue(() => connection.all<Row>(sql, parameters)),
    get: <Row>(sql: string, parameters: readonly SqlValue[] = []) =>
      enqueue(async () => (await connection.all<Row>(sql, parameters))[0] ?? null),
  };
}

async function runTransaction<Result>(
  connection: HeldChanges,
  operation: (statements: Statements) => Promise<Result>,
): Promise<Result> {
  let ended = false;
  const enqueue = createQueue();
  const statements = queuedStatements(connection, (task) =>
    ended ? Promise.reject(new Error('The transaction has ended.')) : enqueue(task),
  );
  /**
   * Commits or rolls back after the statements that the operation has started but not awaited. All later
   * statements are refused.
   */
  const end = async (commitOrRollBack: () => Promise<void>) => {
    ended = true;
    await enqueue(commitOrRollBack);
  };

  await connection.begin();
  try {
    const result = await operation(statements);
    await end(connection.commit);
    return result;
  } catch (error) {
    await end(connection.rollback).catch(() => {});
    throw error;
  }
}

/**
 * All statements go through one queue. Otherwise a statement could run inside another caller's transaction,
 * where it would read half of the changes or be lost in a rollback.
 */
export function createDatabase(driver: DatabaseDriver, onHolding: OnHolding = () => {}): Database {
  const enqueue = createQueue();
  const connection = holdChanges(driver, onHolding);
  return {
    ...queuedStatements(connection, enqueue),
    transaction: (operation) => enqueue(() => runTransaction(connection, operation)),
    save: () => enqueue(connection.save),
    close: () => enqueue(connection.close),
  };
}
