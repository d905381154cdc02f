import type * as copies from '@/platform/lastingStore/indexedCopies';
import { createDatabase } from './createDatabase';
import { type Database, DatabaseOpenElsewhereError, type OnHolding } from './types';
import * as ownStart from './worker/startWorker';

declare global {
  /**
   * The functions of `worker/startWorker` and `lastingStore/indexedCopies`, as loaded by a script in the page's
   * head. The script uses them while the app is still loading. Missing in development.
   */
  var databaseStart: (typeof ownStart & typeof copies) | undefined;
}

const { claimFiles, connect, openedAhead, startWorker } = globalThis.databaseStart ?? ownStart;

async function callWorker() {
  // The bundler replaces the path by the address of the worker's script.
  const call = await startWorker(
    () => new Worker(new URL('./worker/sqliteWorker', window.location.href)),
  );
  if (!call) throw new DatabaseOpenElsewhereError();
  return call;
}

/**
 * Reserves the database files for this tab. Throws a `DatabaseOpenElsewhereError` when another tab has
 * them.
 */
export async function claimDatabaseFiles(): Promise<void> {
  if (!(await claimFiles())) throw new DatabaseOpenElsewhereError();
}

/**
 * Opens a file in this site's private storage. Throws a `DatabaseOpenElsewhereError` when another tab has
 * it.
 */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  const call = await callWorker();
  const driver = openedAhead.get(name) ?? connect(call, name);
  openedAhead.delete(name);
  return createDatabase(driver, onHolding);
}

/** Deletes a database file, which must be closed. */
export async function deleteDatabase(name: string): Promise<void> {
  const call = await callWorker();
  await call('remove', name);
}
