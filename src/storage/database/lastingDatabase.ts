import { singleFlight } from '@/model/async/singleFlight';
import { deepEqual } from '@/model/value/deepEqual';
import { deleteDatabase, openDatabase } from '@/platform/database';
import { isDamagedFile, isDiskFailure } from '@/platform/database/failures';
import { type Database, MEMORY_DATABASE } from '@/platform/database/types';
import { publishEveryReadySession } from '@/storage/bodies/personalSessionBodySchema';
import { copyEverything, copyWhatIsOnlyHere } from '@/storage/database/rescue';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

/**
 * Marks the database in memory that replaces a failed file. If the mark is gone, everything was deleted
 * meanwhile, by a sign-out for example. The file is then deleted too.
 */
const MARK = "INSERT OR REPLACE INTO meta (key, value) VALUES ('standsIn', '1')";
const HAS_MARK = "SELECT 1 FROM meta WHERE key = 'standsIn'";

const OWNER = "SELECT value FROM meta WHERE key = 'accountId'";

/**
 * Makes the next sync read the whole list of sessions. The account may have got a machine meanwhile, and
 * the list of changes does not name that machine's old sessions.
 */
const READ_ALL_AGAIN =
  "DELETE FROM meta WHERE key IN ('sessionBackfillComplete', 'sessionBackfillCursor', 'standsIn')";

/**
 * Opens a database that goes on working when its file fails. Its callers notice only a delay.
 *
 *     file ── can't be read ──▶ memory, with all rows that could be copied
 *     file ── seems damaged ──▶ memory, with the rows that only this file had
 *     memory ── the whole file can be read, or created anew ──▶ file, with the rows that only the memory had
 *
 * A file is deleted only if a check finds it damaged, or if its account is no longer signed in.
 *
 * `onLoss` is called at each of these changes, before the next database is used: records that the service
 * has may be missing there.
 */
export async function openLastingDatabase(
  name: string,
  prepare: (database: Database) => Promise<void>,
  onLoss: () => void,
): Promise<Database> {
  /** The database in memory, while it replaces the file. */
  let memory: Database | null = null;

  const onHolding = (failure: unknown) => {
    if (failure) noteUnsaved('changes', failure, async () => (await current).save());
    else noteSaved('changes');
  };

  /** Returns the connection also after a failure: some rows may still be readable. */
  async function tryFile(isAlone: boolean): Promise<{ file: Database | null; failure?: unknown }> {
    let file: Database | null = null;
    try {
      file = await openDatabase(name, onHolding);
      if (isAlone) await file.exec('PRAGMA locking_mode = exclusive');
      await prepare(file);
      return { file };
    } catch (failure) {
      return { file, failure };
    }
  }

  /**
   * Connections share their state through a second file, for which a full disk has no room. So the next
   * attempt locks the database for one connection, which needs no such file.
   */
  async function openFile(): ReturnType<typeof tryFile> {
    const opened = await tryFile(false);
    if (!isDiskFailure(opened.failure)) return opened;
    await opened.file?.close().catch(() => {});
    return tryFile(true);
  }

  async function standIn(failed: Database | null, error: unknown): Promise<Database> {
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
   * Whether the whole file can be read and belongs to the same account. Checks with a new connection, since
   * an intact file may have been misread. Fails when the disk does.
   */
  async function isFileOfUse(owner: unknown): Promise<boolean> {
    let file: Database | undefined;
    try {
      file = await openDatabase(name);
      const finding = await file.get<object>('PRAGMA integrity_check(1)');
      const fileOwner = await file.get(OWNER).catch(() => null);
      const isOthers = owner && fileOwner && !deepEqual(owner, fileOwner);
      return !isOthers && Object.values(finding ?? {})[0] === 'ok';
    } catch (error) {
      if (isDamagedFile(error)) return false;
      throw error;
    } finally {
      await file?.close().catch(() => {});
    }
  }

  const leaveMemory = singleFlight(async (): Promise<void> => {
    if (!memory) return;
    // The check of a large file takes seconds. The memory answers meanwhile, so nobody waits.
    const isWanted = !!(await memory.get(HAS_MARK));
    const isOfUse = isWanted && (await isFileOfUse(await memory.get(OWNER)));
    const before = current;
    const file = before.then((from) => returnToFile(from, isOfUse));
    current = file.catch(() => before);
    await file;
  });

  async function returnToFile(from: Database, isOfUse: boolean): Promise<Database> {
    if (!isOfUse || !(await from.get(HAS_MARK))) await deleteDatabase(name).catch(() => {});
    const { file, failure } = await openFile();
    try {
      if (!file || failure) throw failure;
      onLoss();
      await copyWhatIsOnlyHere(from, file);
      await file.exec(READ_ALL_AGAIN);
      // The file may have the conversations of the copied sessions, so that lists can show them.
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
    if (isDamagedFile(failure) || isDiskFailure(failure)) return standIn(file, failure);
    await file?.close().catch(() => {});
    throw failure;
  }

  async function use<Result>(work: (database: Database) => Promise<Result>): Promise<Result> {
    const used = await current;
    try {
      return await work(used);
    } catch (error) {
      if (!isDamagedFile(error) && !isDiskFailure(error)) throw error;
      current = current.then((now) =>
        now === used ? standIn(used, error).catch(() => used) : now,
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
