import type { DatabaseDriver, SqlValue } from '@/platform/database/types';
import type { SqliteAnswer, SqliteCalls, SqliteRequest } from './sqliteWorker';

const PATIENCE_MS = 2000;
/** On a busy machine, a page that was left holds the files for a while. It no longer answers. */
const PATIENCE_WITH_SILENCE_MS = 15_000;

const LOAD_AGAIN_MS = 1000;
/** After so many failures in a row, those who wait are told. */
const LOADS_UNTIL_TOLD = 10;

type Result<Name extends keyof SqliteCalls> = Awaited<ReturnType<SqliteCalls[Name]>>;

type Call = <Name extends keyof SqliteCalls>(
  name: Name,
  ...values: Parameters<SqliteCalls[Name]>
) => Promise<Result<Name>>;

/** Those that the page's head has opened for the app, by the names of their files. */
export const openedAhead = new Map<string, DatabaseDriver>();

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
    const request = async () =>
      navigator.locks.request('local-database', { signal: giveUp.signal }, holdForGood);
    request().catch(() => {
      stopAsking();
      tabs.close();
      // Otherwise the browser refuses the lock itself: no other tab can have it.
      const isElsewhere = giveUp.signal.aborted;
      if (isElsewhere) claim = null;
      resolve(!isElsewhere);
    });
  });
  return claim;
}

/**
 * Gives the worker's calls as functions of the page. A worker that does not load is made again, and is
 * asked all that still waits for an answer.
 */
function callsOf(create: () => Worker): Call {
  const waiting = new Map<number, { request: SqliteRequest; take(answer: SqliteAnswer): void }>();
  let latest = 0;
  let failures = 0;

  function take(answer: SqliteAnswer): void {
    waiting.get(answer.id)?.take(answer);
    waiting.delete(answer.id);
  }

  function start(): Worker {
    const worker = create();
    let isLoaded = false;
    worker.addEventListener('message', ({ data }: MessageEvent<SqliteAnswer>) => {
      isLoaded = true;
      take(data);
    });
    worker.addEventListener('error', () => {
      if (isLoaded) return;
      worker.terminate();
      failures += 1;
      if (failures % LOADS_UNTIL_TOLD === 0) {
        for (const id of waiting.keys()) take({ id, error: "SQLite's worker does not load." });
      }
      setTimeout(() => {
        current = start();
      }, LOAD_AGAIN_MS);
    });
    for (const { request } of waiting.values()) worker.postMessage(request);
    return worker;
  }

  let current = start();
  return <Name extends keyof SqliteCalls>(name: Name, ...values: Parameters<SqliteCalls[Name]>) =>
    new Promise<Result<Name>>((resolve, reject) => {
      const request: SqliteRequest = { id: ++latest, call: name, values };
      waiting.set(request.id, {
        request,
        take: ({ result, error }) =>
          error === undefined ? resolve(result as Result<Name>) : reject(new Error(error)),
      });
      current.postMessage(request);
    });
}

/** SQLite's worker reaches for all the files at once, so it waits for them. Null: another tab has them. */
export async function startWorker(create: () => Worker): Promise<Call | null> {
  if (!(await claimFiles())) return null;
  call ??= callsOf(create);
  return call;
}

/** What is asked of the file follows its opening, and fails with it. */
export function connect(call: Call, name: string): DatabaseDriver {
  const database = ++latestDatabase;
  call('open', database, name).catch(() => {});
  return {
    exec: (script) => call('exec', database, script),
    run: (sql, parameters) => call('run', database, sql, parameters),
    all: <Row>(sql: string, parameters: readonly SqlValue[]) =>
      call('all', database, sql, parameters) as Promise<Row[]>,
    close: () => call('close', database),
  };
}
