const PATIENCE_MS = 2000;
/** On a busy machine, a page that was left holds the files for a while. It no longer answers. */
const PATIENCE_WITH_SILENCE_MS = 15_000;

let claim: Promise<boolean> | null = null;
let worker: Worker | null = null;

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

/** SQLite's worker reaches for all the files at once, so it waits for them. Null: another tab has them. */
export async function startWorker(create: () => Worker): Promise<Worker | null> {
  if (!(await claimFiles())) return null;
  worker ??= create();
  return worker;
}
