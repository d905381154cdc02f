import type { LastingStore } from '@/platform/lastingStore/types';
import { noteSaved, noteUnsaved } from '@/storage/database/unsaved';

interface ChangedDocument {
  key: string;
  /** Reads the stored document, unless this was done before. A document is never overwritten unread. */
  read(): Promise<void>;
  toText(): string;
}

/**
 * Writes changed documents. Each write takes all of them, as they are at one moment, and stores all or none. So if a
 * text moves from one document to another, and nothing is awaited between the two changes, the text is always in
 * exactly one of the stored documents, whenever the app ends.
 */
export function documentWriter(store: LastingStore) {
  const changed = new Set<ChangedDocument>();
  let lastWrite: Promise<void> = Promise.resolve();
  let writeIsWaiting = false;

  async function write(): Promise<void> {
    writeIsWaiting = false;
    let documents: ChangedDocument[] = [];
    try {
      // Also reads documents that are changed meanwhile.
      for (const document of changed) await document.read();
      documents = [...changed];
      changed.clear();
      if (documents.length === 0) return;
      await store.setItems(new Map(documents.map(({ key, toText }) => [key, toText()])));
      for (const { key } of documents) noteSaved(key);
    } catch (error) {
      for (const document of documents) changed.add(document);
      for (const { key } of changed) noteUnsaved(key, error, persist);
      throw error;
    }
  }

  /** Writes run one after the other. Each writes all changes that were made before it begins. */
  function persist(): Promise<void> {
    if (!writeIsWaiting) {
      writeIsWaiting = true;
      lastWrite = lastWrite.then(write, write);
      lastWrite.catch(() => {});
    }
    return lastWrite;
  }

  return {
    save(document: ChangedDocument): void {
      changed.add(document);
      void persist();
    },
    /** Settles when all changes made so far are stored; fails if they could not be written. */
    async flush(): Promise<void> {
      await lastWrite;
      await store.flush?.();
    },
  };
}
