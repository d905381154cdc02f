import { singleFlight } from '@/model/async/singleFlight';
import { deepEqual } from '@/model/value/deepEqual';
import { deleteDatabase, openDatabase } from '@/platform/database';
import { isDamagedFile, isDiskFailure } from '@/platform/database/failures';
import { type Database, MEMORY_DATABASE } from '@/platform/database/types';
import { publishEveryReadySession } from '@/storage/bodies/personalSessionBodySchema';
import { copyEverything, copyWhatIsOnlyHere } from '@/storage/database/rescue';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

/** Lies in the memory that stands in for a file, until somebody empties it: at a sign-out, say. */
const MARK = "INSERT OR REPLACE INTO meta (key, value) VALUES ('standsIn', '1')";
const HAS_MARK = "SELECT 1 FROM meta WHERE key = 'standsIn'";

const OWNER = "SELECT value FROM meta WHERE key = 'accountId'";

/** Sessions may have come within reach meanwhile, and only the whole list tells of those. */
const READ_ALL_AGAIN =
  "DELETE FROM meta WHERE key IN ('sessionBackfillComplete', 'sessionBackfillCursor', 'standsIn')";

/**
 * A database that outlives its file. Whoever uses it notices nothing but a delay.
 *
 *     file ── can't be read ──▶ memory, with all that could still be had
 *     file ── seems damaged ──▶ memory, with what only this file had
 *     memory ── the whole file can be read, or made anew ──▶ file, with what only the memory had
 *
 * Only a file that is damaged indeed is removed, or one of an account that is no longer signed in.
 *
 * `onLoss` hears of each such change before anybody can use what follows: records may be missing that
 * the service has.
 */
export async function openLastingDatabase(
  name: string,
  prepare: (database: Database) => Promise<void>,
  onLoss: () => void,
): Promise<Database> {
  /** The memory that stands in for the file. */
  let memory: Database | null = null;

  const onHolding = (failure: unknown) => {
    if (failure) noteUnsaved('changes', failure, async () => (await current).save());
    else noteSaved('changes');
  };

  /** Gives the connection also when it has failed, for what can still be had from it. */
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

  /** A full disk has no room for what connections share; one that stays alone needs none. */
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
      // A browser whose disk was full at the very start has no database until the page loads again.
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

  /** Fails when the disk does. On a new connection, since a good file can be misread. */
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
    // Nobody waits for this: a large file takes seconds.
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
      // The copied records may be listed now.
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
