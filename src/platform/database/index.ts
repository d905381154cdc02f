import { createDatabase } from './createDatabase';
import { type Database, DatabaseOpenElsewhereError, type OnHolding, type SqlValue } from './types';
import { askWorker } from './worker/askWorker';
import * as ownStart from './worker/startWorker';

declare global {
  /** The page's head starts the worker while the app is still being read. In development nobody has. */
  var databaseStart: typeof ownStart | undefined;
}

const WORKER_PATIENCE_MS = 30_000;
const RELOADED_KEY = 'vantorel:reloadedForDatabase';

const { claimFiles, startWorker } = globalThis.databaseStart ?? ownStart;

let ask: ReturnType<typeof askWorker> | undefined;
let latest = 0;

async function connect(): Promise<ReturnType<typeof askWorker>> {
  const worker = await startWorker(
    () => new Worker(new URL('./worker/sqliteWorker', window.location.href)),
  );
  if (!worker) throw new DatabaseOpenElsewhereError();
  ask ??= askWorker(worker);
  return ask;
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
  const call = await connect();
  const database = ++latest;
  // Nobody waits for it: the first statement follows at once, and fails with it.
  orReload(call('open', database, name)).catch(() => {});
  return createDatabase(
    {
      exec: (script) => call('exec', database, script),
      run: (sql, parameters) => call('run', database, sql, parameters),
      all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
        call('all', database, sql, parameters) as Promise<Row[]>,
      close: () => call('close', database),
    },
    onHolding,
  );
}

/** The file must be closed. */
export const deleteDatabase = async (name: string): Promise<void> =>
  (await connect())('remove', name);
