import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { singleFlight } from '@/model/async/singleFlight';
import { createListeners } from '@/model/screen/eventBus';
import { isRecord } from '@/model/value/isRecord';
import { getItem, setItem } from '@/platform/keyValue';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

/**
 * Returns the same document when it changes nothing. A change that is made before the stored document was
 * read runs again on the stored one.
 */
type DocumentChange<Document> = (document: Document) => Document;

interface PersistentMap<Document> {
  /** Settles when the stored document is in memory, or when reading it has failed a few times. */
  hydrate(): Promise<void>;
  get(): Document;
  /** Takes effect at once and is written afterwards; listeners hear only of a real change. */
  update(change: DocumentChange<Document>): void;
  /** Settles when the empty document is stored. */
  clear(): Promise<void>;
  /** Settles when every change made so far is stored; fails when the latest could not be. */
  flush(): Promise<void>;
  subscribe(listener: () => void): () => void;
}

const READ_ATTEMPTS = 3;
const READ_RETRY = { baseMs: 100, maxMs: 1000 };
const READ_AGAIN_MS = 10_000;

function readObject(text: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text || '{}');
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/**
 * A small JSON document that is read once, kept in memory and written whole after each change.
 *
 * A stored document that could not be read is never overwritten. Until it has been read, changes are
 * collected in memory; then they are applied to it.
 */
export function persistentMap<Document extends object>(options: {
  key: string;
  /** Makes a document of any stored object. An empty object gives the empty document. */
  parse: (stored: Record<string, unknown>) => Document;
}): PersistentMap<Document> {
  const { key, parse } = options;
  const { publish: notify, subscribe } = createListeners();
  let document = parse({});
  /** The changes made before the stored document was known; null once it is. */
  let early: DocumentChange<Document>[] | null = [];
  let lastWrite: Promise<void> = Promise.resolve();
  let writeIsWaiting = false;

  const read = singleFlight(async () => {
    if (!early) return;
    const text = await getItem(key);
    if (!early) return;
    const stored = parse(readObject(text));
    document = early.reduce((held, change) => change(held), stored);
    early = null;
    if (document !== stored) persist();
    notify();
  });

  const write = async () => {
    writeIsWaiting = false;
    try {
      await read();
      await setItem(key, JSON.stringify(document));
      noteSaved(key);
    } catch (error) {
      noteUnsaved(key, error, persist);
      throw error;
    }
  };

  /** Writes run one after the other. All changes made before a write begins are written by it. */
  function persist(): Promise<void> {
    if (!writeIsWaiting) {
      writeIsWaiting = true;
      lastWrite = lastWrite.then(write, write);
      lastWrite.catch(() => {});
    }
    return lastWrite;
  }

  const hydrate = singleFlight(async () => {
    for (let failures = 0; failures < READ_ATTEMPTS; failures += 1) {
      try {
        return await read();
      } catch {
        await delay(backoff(failures, READ_RETRY));
      }
    }
    // The app starts without the stored document and reads it later. A locked phone refuses the read,
    // for example.
    setTimeout(() => void hydrate(), READ_AGAIN_MS);
  });

  return {
    hydrate,
    get: () => document,
    update(change) {
      early?.push(change);
      const next = change(document);
      if (next === document) return;
      document = next;
      void persist();
      notify();
    },
    async clear() {
      document = parse({});
      early = null;
      await persist();
      notify();
    },
    flush: () => lastWrite,
    subscribe,
  };
}
