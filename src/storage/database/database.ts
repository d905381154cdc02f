import { delay } from '@/model/async/delay';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import type { Database, Statements } from '@/platform/database/types';
import { personalSessionBodySchema } from '@/storage/bodies/personalSessionBodySchema';
import { DATABASE_FILE, DATABASE_SETTINGS } from '@/storage/database/firstQueries';
import { openLastingDatabase } from '@/storage/database/lastingDatabase';
import { completeSchema } from '@/storage/database/schema';
import { noteUnsaved } from '@/storage/database/unsaved';
import { roomAgentSchema } from '@/storage/rooms/roomAgentSchema';
import { sessionIndexSchema } from '@/storage/sessions/sessionIndexSchema';

/** Creates the tables in a new file, and brings the file of any earlier version up to date. */
export async function prepareDatabase(database: Database): Promise<void> {
  await database.exec(DATABASE_SETTINGS);
  await completeSchema(database, [sessionIndexSchema, roomAgentSchema, personalSessionBodySchema]);
}

/** Published when the database may have lost records. The sync then fetches them again. */
const losses = createEventBus<void>('databaseLosses');
export const subscribeDatabaseLosses = losses.subscribe;
let lossCount = 0;

/**
 * Returns a function that tells whether all rows written since this call are still stored. Code that stores a
 * list, and then how far it has read the list, calls `watchForLoss` before it stores the first row, and passes
 * the function to `writePosition`. So no position is stored if rows before it were lost.
 */
export function watchForLoss(): () => boolean {
  const before = lossCount;
  return () => lossCount === before;
}

function noteLoss(): void {
  lossCount += 1;
  losses.publish();
}

let opening: Promise<Database> | null = null;

/** The one connection of the process. After a failed opening the next call tries again. */
export function getDb(): Promise<Database> {
  if (opening) return opening;
  const attempt = openLastingDatabase(DATABASE_FILE, prepareDatabase, noteLoss);
  opening = attempt;
  attempt.catch(() => {
    if (opening === attempt) opening = null;
  });
  return attempt;
}

const writes = keyedQueue<'write'>();

/**
 * Runs a change after all changes that were queued earlier, even if one of these has failed. Reads don't join
 * the queue: they wait only for the change that is running, and not for those that are queued.
 */
export const withWrite = <Result>(operation: () => Promise<Result>): Promise<Result> =>
  writes.run('write', operation);

/** The app may go on running for this long after `restart` has settled. No write begins in that time. */
const RESTART_MS = 1000;
/** If a write takes longer, the database has stopped answering, and the app restarts all the same. */
const LONGEST_WRITE_MS = 30_000;

/**
 * Restarts the app while no write is running. Android keeps the database open across such a restart. A
 * transaction that the restart cuts off would lock the database until the person closes the app.
 */
export function restartBetweenWrites(restart: () => Promise<void>): Promise<void> {
  let restarting: Promise<void> | undefined;
  const begin = () => {
    restarting ??= restart().then(() => delay(RESTART_MS));
    return restarting;
  };
  return Promise.race([withWrite(begin), delay(LONGEST_WRITE_MS).then(begin)]);
}

/**
 * Stores a position in a list, unless rows before that position were lost (see `watchForLoss`). Asks
 * `isIntact` inside the transaction, because the transaction itself may be the first to notice a loss.
 */
export const writePosition = (
  connection: Database,
  isIntact: () => boolean,
  ...[sql, parameters]: Parameters<Statements['run']>
): Promise<void> =>
  withWriteTransaction(connection, async (statements) => {
    if (isIntact()) await statements.run(sql, parameters);
  });

/**
 * The operation must use the `statements` that it gets. Calls to the `connection` itself wait until the
 * transaction has ended.
 */
export const withWriteTransaction = <Result>(
  connection: Database,
  operation: (statements: Statements) => Promise<Result>,
): Promise<Result> => withWrite(() => connection.transaction(operation));

/**
 * Erases the text of deleted rows from the disk. After a deletion, SQLite leaves the text in the database file
 * and in its log. Never fails: if the disk refuses, the text is erased later.
 */
export async function eraseRemains(connection: Database): Promise<void> {
  const erase = () => withWrite(() => connection.exec('VACUUM; PRAGMA wal_checkpoint(TRUNCATE);'));
  await erase().catch((error) => noteUnsaved('remains', error, erase));
}
