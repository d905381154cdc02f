import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createDatabase } from './createDatabase';
import { createExpoDriver } from './expoDriver';
import {
  type Database,
  DatabaseOpenElsewhereError,
  MEMORY_DATABASE,
  type OnHolding,
} from './types';

const PATIENCE_MS = 2000;
/** On a busy machine, a page that was left holds the files for a while. It no longer answers. */
const PATIENCE_WITH_SILENCE_MS = 15_000;
const WORKER_PATIENCE_MS = 30_000;
const RELOADED_KEY = 'vantorel:reloadedForDatabase';
const POOL = { folder: 'expo-sqlite', files: 6 };

let claim: Promise<void> | null = null;

/**
 * SQLite's worker takes hold of all the site's files when it starts, keeps them as long as the page
 * lives and never tries twice. So a tab must know that they are free before it starts one.
 */
export function claimDatabaseFiles(): Promise<void> {
  claim ??= new Promise((resolve, reject) => {
    const tabs = new BroadcastChannel('local-database');
    const ask = setTimeout(() => tabs.postMessage('who has it?'), PATIENCE_MS);
    const giveUp = new AbortController();
    const silence = setTimeout(() => giveUp.abort(), PATIENCE_WITH_SILENCE_MS);
    tabs.onmessage = ({ data }) => data === 'I do' && giveUp.abort();
    const stopAsking = () => {
      clearTimeout(ask);
      clearTimeout(silence);
    };
    const holdForGood = () => {
      stopAsking();
      tabs.onmessage = ({ data }) => data === 'who has it?' && tabs.postMessage('I do');
      return new Promise<never>(() => resolve());
    };
    navigator.locks.request('local-database', { signal: giveUp.signal }, holdForGood).catch(() => {
      stopAsking();
      tabs.close();
      claim = null;
      reject(new DatabaseOpenElsewhereError());
    });
  });
  return claim;
}

/**
 * The worker keeps its data in a pool of files, which it makes one by one and only when it finds
 * none. A page closed in the middle of that would leave too few, for good, to open any database.
 */
async function completeFilePool(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const pool = await root.getDirectoryHandle(POOL.folder, { create: true });
  let files = 0;
  for await (const _ of pool.keys()) files += 1;
  if (files === 0) return;
  for (; files < POOL.files; files += 1) {
    await pool.getFileHandle(crypto.randomUUID(), { create: true });
  }
}

/**
 * A worker that could not be loaded is neither reported nor made again: the opening would wait for
 * ever. Only a new page gets a new worker: when the network returns, or after a long wait. Waiting
 * reloads only once, or a slow line would never get to the end of the download.
 */
async function openOrReload(name: string) {
  const reload = () => location.reload();
  window.addEventListener('online', reload);
  const patience = setTimeout(() => {
    if (!navigator.onLine || sessionStorage.getItem(RELOADED_KEY)) return;
    sessionStorage.setItem(RELOADED_KEY, '1');
    reload();
  }, WORKER_PATIENCE_MS);
  try {
    return await openDatabaseAsync(name, { useNewConnection: true });
  } finally {
    window.removeEventListener('online', reload);
    clearTimeout(patience);
    sessionStorage.removeItem(RELOADED_KEY);
  }
}

/** The worker gets ready at the first opening. A second one meanwhile would reach for the same files. */
const openings = keyedQueue<'open'>();

/** Opens a file of this site's private storage; `DatabaseOpenElsewhereError` when a tab has it. */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  await claimDatabaseFiles();
  const driver = await openings.run('open', async () => {
    await completeFilePool();
    return createExpoDriver(await openOrReload(name));
  });
  // Without shared memory, a write-ahead log works only for a connection that is alone.
  if (name !== MEMORY_DATABASE) await driver.exec('PRAGMA locking_mode = exclusive');
  return createDatabase(driver, onHolding);
}

/** The file must be closed. */
export const deleteDatabase = (name: string): Promise<void> => deleteDatabaseAsync(name);
