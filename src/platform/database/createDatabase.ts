import { keyedQueue } from '@/model/async/keyedQueue';
import type { Database, DatabaseDriver, SqlValue, Statements } from './types';

type Enqueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

function createQueue(): Enqueue {
  const queue = keyedQueue<'connection'>();
  return (task) => queue.run('connection', task);
}

function queuedStatements(driver: DatabaseDriver, enqueue: Enqueue): Statements {
  return {
    exec: (script) => enqueue(() => driver.exec(script)),
    run: (sql, parameters = []) => enqueue(() => driver.run(sql, parameters)),
    all: <Row>(sql: string, parameters: readonly SqlValue[] = []) =>
      enqueue(() => driver.all<Row>(sql, parameters)),
    get: <Row>(sql: string, parameters: readonly SqlValue[] = []) =>
      enqueue(async () => (await driver.all<Row>(sql, parameters))[0] ?? null),
  };
}

async function runTransaction<Result>(
  driver: DatabaseDriver,
  operation: (statements: Statements) => Promise<Result>,
): Promise<Result> {
  let ended = false;
  const enqueue = createQueue();
  const statements = queuedStatements(driver, (task) =>
    ended ? Promise.reject(new Error('The transaction has ended.')) : enqueue(task),
  );
  /** A statement that the operation did not wait for must not run on after the end. */
  const end = async (script: string) => {
    ended = true;
    await enqueue(() => driver.exec(script));
  };

  await driver.exec('BEGIN IMMEDIATE');
  try {
    const result = await operation(statements);
    await end('COMMIT');
    return result;
  } catch (error) {
    // After some failures, a full disk for one, SQLite has rolled back by itself.
    await end('ROLLBACK').catch(() => {});
    throw error;
  }
}

/**
 * One queue stands in front of the connection. Asynchronous bindings let any statement slip into
 * a transaction that somebody else has open: it would read half a batch, or vanish in a rollback.
 */
export function createDatabase(driver: DatabaseDriver): Database {
  const enqueue = createQueue();
  return {
    ...queuedStatements(driver, enqueue),
    transaction: (operation) => enqueue(() => runTransaction(driver, operation)),
    close: () => enqueue(() => driver.close()),
  };
}
