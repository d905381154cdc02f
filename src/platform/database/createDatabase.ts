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
  /** A statement that the operation did not wait for must not run on after the end. */
  const end = async (how: () => Promise<void>) => {
    ended = true;
    await enqueue(how);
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
 * One queue stands in front of the connection. Asynchronous bindings let any statement slip into
 * a transaction that somebody else has open: it would read half a batch, or vanish in a rollback.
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
