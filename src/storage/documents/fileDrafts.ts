import { id, needed, record, text } from '@/model/read/fields';
import { accountDocument } from '@/storage/documents/accountDocument';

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

/** Returns a function that finds the draft of a file by its path on this machine. */
export const fileDraftsOf = (accountId: string, machineId: string) => (path: string) =>
  drafts.entry(accountId, `${machineId}:${path}`);
