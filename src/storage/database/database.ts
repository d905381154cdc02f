import { delay } from '@/model/async/delay';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import type { Database, Statements } from '@/platform/database/types';
import { personalSessionBodySchema } from '@/storage/bodies/personalSessionBodySchema';
import { DATABASE_FILE, DATABASE_SETTINGS } from '@/storage/database/firstQuestions';
import { openLastingDatabase } from '@/storage/database/lastingDatabase';
import { completeSchema } from '@/storage/database/schema';
import { noteUnsaved } from '@/storage/database/unsaved';
import { roomAgentSchema } from '@/storage/rooms/roomAgentSchema';
import { sessionIndexSchema } from '@/storage/sessions/sessionIndexSchema';

/** Brings a file of any earlier version, or an empty one, to the form that the stores expect. */
export async function prepareDatabase(database: Database): Promise<void> {
  await database.exec(DATABASE_SETTINGS);
  await completeSchema(database, [sessionIndexSchema, roomAgentSchema, personalSessionBodySchema]);
}

/** Tells that the database has lost records that the service has. */
const losses = createEventBus<void>('databaseLosses');
export const subscribeDatabaseLosses = losses.subscribe;
let lossCount = 0;

/**
 * For whoever notes how far a list is stored: whether all that was stored since this call is there.
 * Asked inside the transaction that writes the note, since a failing write may be what finds the loss.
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
 * Runs a change after every change queued before it, whatever became of those. Reads don't queue
 * here, so that a screen waits for one change at most and not for all that are due.
 */
export const withWrite = <Result>(operation: () => Promise<Result>): Promise<Result> =>
  writes.run('write', operation);

/** So late the app may end after it has been told to start anew. */
const RESTART_MS = 1000;
/** No write takes that long, unless the database has stopped answering. */
const LONGEST_WRITE_MS = 30_000;

/**
 * Starts the app anew while nothing is written. Android keeps the database open across such a restart: a
 * transaction that was broken off would lock it until the person ends the app.
 */
export function restartBetweenWrites(restart: () => Promise<void>): Promise<void> {
  let restarting: Promise<void> | undefined;
  const begin = () => {
    restarting ??= restart().then(() => delay(RESTART_MS));
    return restarting;
  };
  return Promise.race([withWrite(begin), delay(LONGEST_WRITE_MS).then(begin)]);
}

/** Writes a position in a list, unless the rows that it stands for are gone by then. */
export const writeNote = (
  connection: Database,
  isTrue: () => boolean,
  ...[sql, parameters]: Parameters<Statements['run']>
): Promise<void> =>
  withWriteTransaction(connection, async (statements) => {
    if (isTrue()) await statements.run(sql, parameters);
  });

/** The operation must use the statements it is given: the connection is closed to all others. */
export const withWriteTransaction = <Result>(
  connection: Database,
  operation: (statements: Statements) => Promise<Result>,
): Promise<Result> => withWrite(() => connection.transaction(operation));

/**
 * Takes what was deleted out of the files too: SQLite leaves the text of old rows in the database, and
 * that of every late change in its log. Never fails; what did not work is tried again.
 */
export async function eraseRemains(connection: Database): Promise<void> {
  const erase = () => withWrite(() => connection.exec('VACUUM; PRAGMA wal_checkpoint(TRUNCATE);'));
  await erase().catch((error) => noteUnsaved('remains', error, erase));
}
