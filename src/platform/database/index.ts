import { createDatabase } from './createDatabase';
import { type Database, DatabaseOpenElsewhereError, type OnHolding } from './types';
import * as ownStart from './worker/startWorker';

declare global {
  /** The page's head starts the worker while the app is still being read. In development nobody has. */
  var databaseStart: typeof ownStart | undefined;
}

const WORKER_PATIENCE_MS = 30_000;
const RELOADED_KEY = 'vantorel:reloadedForDatabase';

const { claimFiles, connect, openedAhead, startWorker } = globalThis.databaseStart ?? ownStart;

async function callWorker() {
  const call = await startWorker(
    () => new Worker(new URL('./worker/sqliteWorker', window.location.href)),
  );
  if (!call) throw new DatabaseOpenElsewhereError();
  return call;
}

/** Fails with `DatabaseOpenElsewhereError` when another tab has them. */
export async function claimDatabaseFiles(): Promise<void> {
  if (!(await claimFiles())) throw new DatabaseOpenElsewhereError();
}

/**
 * A worker that could not be loaded is neither reported nor made again: the opening would wait for
 * ever. Only a new page gets a new worker: when the network returns, or after a long wait. Waiting
 * reloads only once, or a slow line would never get to the end of the download.
 */
async function orReload<Result>(opening: Promise<Result>): Promise<Result> {
  const reload = () => location.reload();
  window.addEventListener('online', reload);
  const patience = setTimeout(() => {
    if (!navigator.onLine || sessionStorage.getItem(RELOADED_KEY)) return;
    sessionStorage.setItem(RELOADED_KEY, '1');
    reload();
  }, WORKER_PATIENCE_MS);
  try {
    return await opening;
  } finally {
    window.removeEventListener('online', reload);
    clearTimeout(patience);
    sessionStorage.removeItem(RELOADED_KEY);
  }
}

/** Opens a file of this site's private storage; `DatabaseOpenElsewhereError` when a tab has it. */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  const call = await callWorker();
  const { opening, driver } = openedAhead.get(name) ?? connect(call, name);
  openedAhead.delete(name);
  orReload(opening).catch(() => {});
  return createDatabase(driver, onHolding);
}

/** The file must be closed. */
export async function deleteDatabase(name: string): Promise<void> {
  const call = await callWorker();
  await call('remove', name);
}
