import type { DatabaseDriver, SqlValue } from '@/platform/database/types';
import type { SqliteAnswer, SqliteCalls, SqliteRequest } from './sqliteWorker';

const PATIENCE_MS = 2000;
/** On a busy machine, a page that was left holds the files for a while. It no longer answers. */
const PATIENCE_WITH_SILENCE_MS = 15_000;

type Result<Name extends keyof SqliteCalls> = Awaited<ReturnType<SqliteCalls[Name]>>;

type Call = <Name extends keyof SqliteCalls>(
  name: Name,
  ...values: Parameters<SqliteCalls[Name]>
) => Promise<Result<Name>>;

export interface Connection {
  /** Need not be awaited: what is asked next follows it, and fails with it. */
  opening: Promise<void>;
  driver: DatabaseDriver;
}

/** Those that the page's head has opened for the app, by the names of their files. */
export const openedAhead = new Map<string, Connection>();

let claim: Promise<boolean> | null = null;
let call: Call | null = null;
let latestDatabase = 0;

/**
 * Whether the site's database files are this tab's. It waits a while for them, keeps them as long as
 * the page lives, and tries again when asked again.
 */
export function claimFiles(): Promise<boolean> {
  claim ??= new Promise((resolve) => {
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
      return new Promise<never>(() => resolve(true));
    };
    navigator.locks.request('local-database', { signal: giveUp.signal }, holdForGood).catch(() => {
      stopAsking();
      tabs.close();
      claim = null;
      resolve(false);
    });
  });
  return claim;
}

/** Gives the worker's calls as functions of the page. */
function callsOf(worker: Worker): Call {
  const waiting = new Map<number, (answer: SqliteAnswer) => void>();
  let latest = 0;
  worker.addEventListener('message', ({ data }: MessageEvent<SqliteAnswer>) => {
    waiting.get(data.id)?.(data);
    waiting.delete(data.id);
  });
  return <Name extends keyof SqliteCalls>(name: Name, ...values: Parameters<SqliteCalls[Name]>) =>
    new Promise<Result<Name>>((resolve, reject) => {
      const id = ++latest;
      waiting.set(id, ({ result, error }) =>
        error === undefined ? resolve(result as Result<Name>) : reject(new Error(error)),
      );
      worker.postMessage({ id, call: name, values } satisfies SqliteRequest);
    });
}

/** SQLite's worker reaches for all the files at once, so it waits for them. Null: another tab has them. */
export async function startWorker(create: () => Worker): Promise<Call | null> {
  if (!(await claimFiles())) return null;
  call ??= callsOf(create());
  return call;
}

export function connect(call: Call, name: string): Connection {
  const database = ++latestDatabase;
  const opening = call('open', database, name);
  opening.catch(() => {});
  return {
    opening,
    driver: {
      exec: (script) => call('exec', database, script),
      run: (sql, parameters) => call('run', database, sql, parameters),
      all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
        call('all', database, sql, parameters) as Promise<Row[]>,
      close: () => call('close', database),
    },
  };
}
