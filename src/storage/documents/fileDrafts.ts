import { id, needed, record, text } from '@/model/read/fields';
import {
  type AccountDocument,
  accountDocument,
  type DocumentEntry,
} from '@/storage/documents/accountDocument';

/** What the user has typed into a file of a machine and not saved. */
export interface FileDraft {
  /** The whole new text of the file. */
  text: string;
  /** SHA-256 of the file before the user changed its text. */
  origin: string;
}

const readDraft = record<FileDraft>({ text: needed(text), origin: id });

const drafts = accountDocument('vantorel:fileDrafts:v1', (value) => readDraft(value) ?? null);

export const hydrateFileDraftStorage = drafts.hydrate;
export const clearFileDraftAccount = drafts.clearAccount;
export const hasFileDrafts = drafts.hasAccount;

export interface FileDraftEntry extends DocumentEntry<FileDraft> {
  /** To be called when the file was renamed. If a folder was renamed, the drafts of all files in it move too. */
  moveTo(newPath: string): void;
}

/** Returns a function that finds the draft of a file by its path on this machine. */
export const fileDraftsOf = (accountId: string, machineId: string) => {
  const idOf = (path: string) => `${machineId}:${path}`;
  return (path: string): FileDraftEntry => ({
    ...drafts.entry(accountId, idOf(path)),
    moveTo: (newPath) =>
      drafts.update((document) => withMoved(document, accountId, idOf(path), idOf(newPath))),
  });
};

function withMoved(
  document: AccountDocument<FileDraft>,
  accountId: string,
  from: string,
  to: string,
): AccountDocument<FileDraft> {
  const entries = Object.entries(document[accountId] ?? {});
  const isMoved = (id: string) => id.startsWith(from) && /^([\\/]|$)/.test(id.slice(from.length));
  const moved = entries.filter(([id]) => isMoved(id));
  if (moved.length === 0) return document;
  const others = entries.filter(([id]) => !isMoved(id));
  const renamed = moved.map(([id, draft]) => [to + id.slice(from.length), draft]);
  return { ...document, [accountId]: Object.fromEntries([...others, ...renamed]) };
}
