import { openDatabaseAsync } from 'expo-sqlite';
import { createDatabase } from './createDatabase';
import { createExpoDriver } from './expoDriver';
import { type Database, DatabaseOpenElsewhereError } from './types';

/** A page that is being reloaded may still hold the file for a moment. */
const PATIENCE_MS = 2000;

/**
 * SQLite's worker takes hold of its files when it starts and never tries again, so a tab must know
 * that the files are free before it starts one. The lock lasts as long as the page.
 */
function claimFiles(): Promise<() => void> {
  return new Promise((resolve, reject) => {
    const held = () => new Promise<void>((release) => resolve(release));
    navigator.locks
      .request('local-database', { signal: AbortSignal.timeout(PATIENCE_MS) }, held)
      .catch(() => reject(new DatabaseOpenElsewhereError()));
  });
}

/** Opens a file of this site's private storage; `DatabaseOpenElsewhereError` when a tab has it. */
export async function openDatabase(name: string): Promise<Database> {
  const release = await claimFiles();
  try {
    const driver = createExpoDriver(await openDatabaseAsync(name, { useNewConnection: true }));
    // Without shared memory, a write-ahead log works only for a connection that is alone.
    await driver.exec('PRAGMA locking_mode = exclusive');
    return createDatabase({
      ...driver,
      close: () => driver.close().finally(release),
    });
  } catch (error) {
    release();
    throw error;
  }
}
