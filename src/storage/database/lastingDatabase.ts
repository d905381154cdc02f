import { singleFlight } from '@/model/async/singleFlight';
import { deepEqual } from '@/model/value/deepEqual';
import { deleteDatabase, openDatabase } from '@/platform/database';
import { isDamagedFile, isDiskFailure, isIntact } from '@/platform/database/failures';
import { type Database, MEMORY_DATABASE } from '@/platform/database/types';
import { publishEveryReadySession } from '@/storage/bodies/personalSessionBodySchema';
import { copyEverything, copyWhatIsOnlyHere } from '@/storage/database/rescue';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

/**
 * Marks the database in memory that replaces a failed file. A sign-out deletes all rows in memory, and with
 * them this mark, but can't empty the failed file. So if the mark is missing later, the file is deleted.
 */
const MARK = "INSERT OR REPLACE INTO meta (key, value) VALUES ('standsIn', '1')";
const HAS_MARK = "SELECT 1 FROM meta WHERE key = 'standsIn'";

const OWNER = "SELECT value FROM meta WHERE key = 'accountId'";

/**
 * Makes the next sync read the whole list of sessions, not only the changes. The account may have got
 * another machine in the meantime, and the list of changes doesn't contain that machine's old sessions.
 */
const FORGET_LIST_POSITIONS =
  "DELETE FROM meta WHERE key IN ('sessionBackfillComplete', 'sessionBackfillCursor', 'standsIn')";

/**
 * Opens a database that goes on working in memory when its file fails. Its callers notice only a delay.
 *
 *     file ── the disk fails ──▶ memory, with all rows that could be copied
 *     file ── seems damaged ──▶ memory, with the rows that exist only on this device
 *     memory ── the file is intact, or was created anew ──▶ file, with the rows that exist only on this device
 *
 * A file is deleted only if a check finds it damaged, or if its account is no longer signed in.
 *
 * `onLoss` is called at each of these changes, before the next database is used. Records that the service
 * can send again may be missing in the next database.
 */
export async function openLastingDatabase(
  name: string,
  prepare: (database: Database) => Promise<void>,
  onLoss: () => void,
): Promise<Database> {
  /** The database in memory, while it replaces the file. */
  let memory: Database | null = null;

  /**
   * Called with a failure when a full disk keeps changes in memory, and without one when these are written.
   */
  const onHolding = (failure: unknown) => {
    if (failure) noteUnsaved('changes', failure, async () => (await current).save());
    else noteSaved('changes');
  };

  /** Returns the connection also after a failure: some rows may still be readable. */
  async function tryFile(
    isOnlyConnection: boolean,
  ): Promise<{ file: Database | null; failure?: unknown }> {
    let file: Database | null = null;
    try {
      file = await openDatabase(name, onHolding);
      if (isOnlyConnection) await file.exec('PRAGMA locking_mode = exclusive');
      await prepare(file);
      return { file };
    } catch (failure) {
      return { file, failure };
    }
  }

  /**
   * Connections to a database share their state through a second file, for which a full disk has no room.
   * If the disk fails, the database is therefore opened for one connection only, which needs no second file.
   */
  async function openFile(): ReturnType<typeof tryFile> {
    const opened = await tryFile(false);
    if (!isDiskFailure(opened.failure)) return opened;
    await opened.file?.close().catch(() => {});
    return tryFile(true);
  }

  async function moveToMemory(failed: Database | null, error: unknown): Promise<Database> {
    console.warn(`[db] ${name} has failed`, error);
    onLoss();
    const next = await openDatabase(MEMORY_DATABASE).catch((failure) => {
      // If a browser's disk was full at the very start, no database opens until the page is loaded again.
      noteUnsaved('memory', error, async () => (await openDatabase(MEMORY_DATABASE)).close());
      throw failure;
    });
    noteSaved('memory');
    await prepare(next);
    await next.exec(MARK);
    if (failed) {
      await (isDamagedFile(error) ? copyWhatIsOnlyHere : copyEverything)(failed, next);
      await failed.close().catch(() => {});
    }
    noteUnsaved('file', error, leaveMemory);
    noteSaved('changes');
    memory = next;
    return next;
  }

  /**
   * Whether the file is intact and belongs to the account in memory. Checks through a new connection, because
   * the failed connection may have misread an intact file. Throws if the disk fails.
   */
  async function isFileUsable(owner: unknown): Promise<boolean> {
    const file = await openDatabase(name);
    try {
      if (!(await isIntact(file))) return false;
      const fileOwner = await file.get(OWNER).catch(() => null);
      return !owner || !fileOwner || deepEqual(owner, fileOwner);
    } finally {
      await file.close().catch(() => {});
    }
  }

  /** Returns from the database in memory to the file. Fails if the disk still fails. */
  const leaveMemory = singleFlight(async (): Promise<void> => {
    if (!memory) return;
    // The check of a large file takes seconds. Until it ends, callers use the database in memory.
    const isWanted = !!(await memory.get(HAS_MARK));
    const isUsable = isWanted && (await isFileUsable(await memory.get(OWNER)));
    const before = current;
    const file = before.then((from) => returnToFile(from, isUsable));
    current = file.catch(() => before);
    await file;
  });

  async function returnToFile(from: Database, isUsable: boolean): Promise<Database> {
    // Looks for the mark again, because the person may have signed out while the file was checked.
    if (!isUsable || !(await from.get(HAS_MARK))) await deleteDatabase(name).catch(() => {});
    const { file, failure } = await openFile();
    try {
      if (!file || failure) throw failure;
      onLoss();
      await copyWhatIsOnlyHere(from, file);
      await file.exec(FORGET_LIST_POSITIONS);
      // If the file has the conversations of the copied sessions, lists can show these sessions.
      await publishEveryReadySession(file);
    } catch (error) {
      await file?.close().catch(() => {});
      throw error;
    }
    memory = null;
    await from.close();
    noteSaved('file');
    return file;
  }

  async function open(): Promise<Database> {
    const { file, failure } = await openFile();
    if (file && !failure) return file;
    if (isDamagedFile(failure) || isDiskFailure(failure)) return moveToMemory(file, failure);
    await file?.close().catch(() => {});
    throw failure;
  }

  async function use<Result>(work: (database: Database) => Promise<Result>): Promise<Result> {
    const used = await current;
    try {
      return await work(used);
    } catch (error) {
      if (!isDamagedFile(error) && !isDiskFailure(error)) throw error;
      // Another call may have replaced the failed database already.
      current = current.then((now) =>
        now === used ? moveToMemory(used, error).catch(() => used) : now,
      );
      return work(await current);
    }
  }

  let current = open();
  await current;
  return {
    exec: (script) => use((database) => database.exec(script)),
    run: (sql, parameters) => use((database) => database.run(sql, parameters)),
    all: (sql, parameters) => use((database) => database.all(sql, parameters)),
    get: (sql, parameters) => use((database) => database.get(sql, parameters)),
    transaction: (operation) => use((database) => database.transaction(operation)),
    async save() {
      await leaveMemory();
      await (await current).save();
    },
    close: async () => (await current).close(),
  };
}
