import { deepEqual } from '@/model/deepEqual';
import { trimPreviewText } from '@/model/messagePreview';
import {
  type AccountDocument,
  parseAccountDocument,
  withEntry,
  withoutAccount,
  withoutEntry,
} from '@/storage/accountDocument';
import { persistentMap } from '@/storage/persistentMap';
import { parseList } from '@/storage/storedAttachment';

/** A file that has been uploaded to the room already. */
export interface RoomDraftAttachment {
  attachmentId: string;
  name: string;
  mimeType: string;
  /** In bytes. */
  size: number;
}

/** What the user has typed into a room's composer and not sent. */
export interface RoomDraft {
  text: string;
  attachments: RoomDraftAttachment[];
  mentionMembershipIds: string[];
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

function parseAttachment(value: unknown): RoomDraftAttachment | null {
  const { attachmentId, name, mimeType, size } = (value ?? {}) as Partial<RoomDraftAttachment>;
  if (!isText(attachmentId) || !isText(name) || !isText(mimeType)) return null;
  if (size === undefined || !Number.isFinite(size) || size < 0) return null;
  return { attachmentId, name, mimeType, size };
}

function parseDraft(value: unknown): RoomDraft | null {
  if (typeof value !== 'object' || !value || Array.isArray(value)) return null;
  const { text, attachments, mentionMembershipIds } = value as Partial<RoomDraft>;
  return {
    text: typeof text === 'string' ? text : '',
    attachments: parseList(attachments, parseAttachment),
    mentionMembershipIds: parseList(mentionMembershipIds, (id) => (isText(id) ? id : null)),
  };
}

const drafts = persistentMap<AccountDocument<RoomDraft>>({
  key: 'vantorel:roomDrafts:v1',
  parse: (stored) => parseAccountDocument(stored, parseDraft),
});

export const hydrateRoomDraftStorage = drafts.hydrate;
export const clearAllRoomDrafts = drafts.clear;
export const subscribeRoomDrafts = drafts.subscribe;

export function getRoomDraft(accountId: string, roomId: string): RoomDraft | null {
  const draft = drafts.get()[accountId]?.[roomId];
  if (!draft) return null;
  return {
    text: draft.text,
    attachments: draft.attachments.map((attachment) => ({ ...attachment })),
    mentionMembershipIds: [...draft.mentionMembershipIds],
  };
}

/** The row of the room that is open suppresses it. */
export function getRoomDraftPreview(accountId: string, roomId: string, suppress = false): string {
  const draft = drafts.get()[accountId]?.[roomId];
  if (suppress || !draft) return '';
  if (draft.text.trim()) return trimPreviewText(draft.text);
  return draft.attachments.length > 0 ? '[File]' : '';
}

/** A draft without text and files is removed: mentions alone do not keep one. */
export function saveRoomDraft(accountId: string, roomId: string, draft: RoomDraft): void {
  const next = parseDraft(draft);
  if (!accountId || !roomId || !next) return;
  if (!next.text && next.attachments.length === 0) {
    removeRoomDraft(accountId, roomId);
    return;
  }
  drafts.update((document) =>
    deepEqual(document[accountId]?.[roomId], next)
      ? document
      : withEntry(document, accountId, roomId, next),
  );
}

export function removeRoomDraft(accountId: string, roomId: string): void {
  drafts.update((document) => withoutEntry(document, accountId, roomId));
}

export function clearRoomDraftAccount(accountId: string): void {
  drafts.update((document) => withoutAccount(document, accountId));
}

/** Nobody waits for a draft to be stored. */
export async function flushRoomDraftStorage(): Promise<void> {}
