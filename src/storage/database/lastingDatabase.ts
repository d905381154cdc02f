import { deleteDatabase, openDatabase } from '@/platform/database';
import { isDamagedFile, isDiskFailure } from '@/platform/database/failures';
import { type Database, MEMORY_DATABASE } from '@/platform/database/types';
import { copyEverything, copyWhatIsOnlyHere } from '@/storage/database/rescue';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

/** Lies in the memory that stands in for a file, until somebody empties it: at a sign-out, say. */
const MARK = "INSERT OR REPLACE INTO meta (key, value) VALUES ('standsIn', '1')";
const HAS_MARK = "SELECT 1 FROM meta WHERE key = 'standsIn'";

/** Sessions may have come within reach meanwhile, and only the whole list tells of those. */
const READ_ALL_AGAIN =
  "DELETE FROM meta WHERE key IN ('sessionBackfillComplete', 'sessionBackfillCursor')";

/**
 * A database that outlives its file. Whoever uses it notices nothing but a delay.
 *
 *     file ── can't be read ──▶ memory, with all that could still be had
 *     file ── damaged ──▶ removed; memory, with what only this file had
 *     memory ── the file can be opened, or made ──▶ file, with what only the memory had
 *
 * `onLoss` hears of each such change before anybody can use what follows: records may be missing that
 * the service has.
 */
export async function openLastingDatabase(
  name: string,
  prepare: (database: Database) => Promise<void>,
  onLoss: () => void,
): Promise<Database> {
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
    const memory = await openDatabase(MEMORY_DATABASE);
    await prepare(memory);
    await memory.exec(MARK);
    if (failed) {
      await (isDamagedFile(error) ? copyWhatIsOnlyHere : copyEverything)(failed, memory);
      await failed.close().catch(() => {});
    }
    noteSaved('changes');
    if (isDamagedFile(error)) await deleteDatabase(name).catch(() => {});
    return returnToFile(memory);
  }

  /** Gives the memory again when there is no way back yet. Never fails. */
  async function returnToFile(memory: Database): Promise<Database> {
    let opened: Awaited<ReturnType<typeof openFile>> | undefined;
    try {
      if (!(await memory.get(HAS_MARK))) await deleteDatabase(name).catch(() => {});
      opened = await openFile();
      if (!opened.file || opened.failure) throw opened.failure;
      onLoss();
      await copyWhatIsOnlyHere(memory, opened.file);
      await opened.file.exec(READ_ALL_AGAIN);
      // The copied records may be listed now.
      await prepare(opened.file);
    } catch (error) {
      await opened?.file?.close().catch(() => {});
      noteUnsaved('file', error, leaveMemory);
      return memory;
    }
    await memory.close();
    noteSaved('file');
    return opened.file;
  }

  async function leaveMemory(): Promise<void> {
    const memory = await current;
    current = current.then(returnToFile);
    if ((await current) === memory) throw new Error(`${name} can still not be opened.`);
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
    save: async () => (await current).save(),
    close: async () => (await current).close(),
  };
}
