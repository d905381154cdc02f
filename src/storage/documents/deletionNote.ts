import * as read from '@/model/read/fields';
import { getItem, removeItem, setItem } from '@/platform/keyValue';
import { fromJson } from '@/storage/database/fromJson';

/** Notes that the service was asked to delete this account, and that the outcome is not known yet. */
interface DeletionNote {
  accountId: string;
  askedAt: number;
}

const KEY = 'vantorel:accountDeletion';
/** If the service deletes an account, it does so within this time. */
const LONGEST_DELETION_MS = 10 * 60_000;

const readNote = read.record<DeletionNote>({
  accountId: read.id,
  askedAt: read.needed(read.number),
});

let note: DeletionNote | undefined;

/** The id of the account that the service was asked to delete, while the outcome is not known. */
export const notedDeletion = (): string | undefined => note?.accountId;

/** Settles when the note is on disk, and also if it can't be written. */
export async function noteDeletion(accountId: string): Promise<void> {
  note = { accountId, askedAt: Date.now() };
  await setItem(KEY, JSON.stringify(note)).catch(() => {});
}

/** Runs at the start of the app, which may have been closed before the outcome was known. */
export async function restoreDeletionNote(): Promise<void> {
  const text = await getItem(KEY).catch(() => null);
  note ??= readNote(fromJson(text));
}

export function forgetDeletion(accountId: string): void {
  if (note?.accountId !== accountId) return;
  note = undefined;
  removeItem(KEY).catch(() => {});
}

/**
 * Call this when the service has carried out a request of this account. If that happens later than
 * `LONGEST_DELETION_MS` after the request to delete the account, the account was not deleted.
 */
export function noteAccountExists(accountId: string): void {
  if (note && Date.now() - note.askedAt > LONGEST_DELETION_MS) forgetDeletion(accountId);
}
