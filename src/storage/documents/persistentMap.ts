import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { singleFlight } from '@/model/async/singleFlight';
import { createListeners } from '@/model/screen/eventBus';
import { isRecord } from '@/model/value/isRecord';
import { getItem, setItems } from '@/platform/keyValue';
import type { LastingStore } from '@/platform/lastingStore/types';
import { documentWriter } from '@/storage/documents/documentWriter';

/**
 * Returns a changed copy, or the same object if there is nothing to change. If a change is made before the
 * stored document was read, the function is called again with the stored document.
 */
type DocumentChange<Document> = (document: Document) => Document;

interface PersistentMap<Document> {
  /**
   * Reads the stored document. Resolves to true when it is in memory, and to false when reading has failed a few times.
   * Then the document is read later.
   */
  hydrate(): Promise<boolean>;
  get(): Document;
  /** Changes the document in memory at once, and writes it afterwards. */
  update(change: DocumentChange<Document>): void;
  /** Settles when the empty document is stored. */
  clear(): Promise<void>;
  /** Settles when all changes made so far are stored; fails if they could not be written. */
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

/** For documents that are written together. If one of them can't be written, the others can't either. */
export function documentStore(store: LastingStore) {
  return { getItem: store.getItem, ...documentWriter(store) };
}

/**
 * A small JSON document that is read once, kept in memory and written whole after each change.
 *
 * A stored document is never overwritten before it was read. Until then, changes are collected in memory.
 * They are applied to the stored document as soon as it has been read.
 */
export function persistentMap<Document extends object>(options: {
  key: string;
  /** Turns any stored object into a document, and an empty object into the empty document. */
  parse: (stored: Record<string, unknown>) => Document;
  /** If missing, the usual key-value store. If a browser is killed, that store may lose its last changes. */
  store?: ReturnType<typeof documentStore>;
}): PersistentMap<Document> {
  const { key, parse, store = documentStore({ getItem, setItems }) } = options;
  const { publish: notify, subscribe } = createListeners();
  let document = parse({});
  /** The changes that were made before the stored document was read. Null once it has been read. */
  let changesBeforeRead: DocumentChange<Document>[] | null = [];
  let nextRead: ReturnType<typeof setTimeout> | undefined;

  const read = singleFlight(async () => {
    if (!changesBeforeRead) return;
    const text = await store.getItem(key);
    // `clear` may have emptied the document while it was being read.
    if (!changesBeforeRead) return;
    const stored = parse(readObject(text));
    document = changesBeforeRead.reduce((result, change) => change(result), stored);
    changesBeforeRead = null;
    if (document !== stored) persist();
    notify();
  });

  const stored = { key, read, toText: () => JSON.stringify(document) };
  const persist = () => store.save(stored);

  const hydrate = singleFlight(async (): Promise<boolean> => {
    for (let failures = 0; failures < READ_ATTEMPTS; failures += 1) {
      try {
        await read();
        return true;
      } catch {
        await delay(backoff(failures, READ_RETRY));
      }
    }
    // The document can't be read now, for example because the phone is locked. The app starts without it and
    // reads it later.
    clearTimeout(nextRead);
    nextRead = setTimeout(() => void hydrate(), READ_AGAIN_MS);
    return false;
  });

  return {
    hydrate,
    get: () => document,
    update(change) {
      changesBeforeRead?.push(change);
      const next = change(document);
      if (next === document) return;
      document = next;
      persist();
      notify();
    },
    async clear() {
      document = parse({});
      changesBeforeRead = null;
      persist();
      await store.flush();
      notify();
    },
    flush: store.flush,
    subscribe,
  };
}
