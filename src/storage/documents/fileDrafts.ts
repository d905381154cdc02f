import { id, listOf, needed, record, text } from '@/model/read/fields';
import { accountDocument, withEntry, withoutEntry } from '@/storage/documents/accountDocument';

/** A file of a machine that the user has changed and not saved. */
export interface FileDraft {
  path: string;
  name: string;
  /** The whole new text of the file. */
  text: string;
  /** SHA-256 of the file before the user changed its text. */
  origin: string;
}

/** The drafts of one machine, the latest change at the end. */
export interface FileDrafts {
  all(): readonly FileDraft[];
  save(draft: FileDraft): void;
  remove(path: string): void;
}

const readDrafts = listOf(
  record<FileDraft>({
    path: id,
    name: id,
    text: needed(text),
    origin: id,
  }),
);

const drafts = accountDocument<readonly FileDraft[]>(
  'vantorel:fileDrafts:v1',
  (value) => readDrafts(value) ?? null,
);

export const hydrateFileDraftStorage = drafts.hydrate;
export const clearFileDraftAccount = drafts.clearAccount;
export const hasFileDrafts = drafts.hasAccount;

export function fileDraftsOf(accountId: string, machineId: string): FileDrafts {
  const all = () => drafts.get()[accountId]?.[machineId] ?? [];

  function change(path: string, added: readonly FileDraft[]): void {
    drafts.update((document) => {
      const before = document[accountId]?.[machineId] ?? [];
      const next = [...before.filter((draft) => draft.path !== path), ...added];
      if (next.length === 0) return withoutEntry(document, accountId, machineId);
      return withEntry(document, accountId, machineId, next);
    });
  }

  return {
    all,
    save: (draft) => change(draft.path, [draft]),
    remove: (path) => change(path, []),
  };
}
