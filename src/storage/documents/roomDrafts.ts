import { trimPreviewText } from '@/model/message/messagePreview';
import type { RoomSequence } from '@/model/room/room';
import { isRecord } from '@/model/value/isRecord';
import { draftCache } from '@/storage/documents/draftCache';
import { parseList } from '@/storage/documents/storedAttachment';

/** A file that has been uploaded to the room already. */
export interface RoomDraftAttachment {
  attachmentId: string;
  name: string;
  mimeType: string;
  /** In bytes. */
  size: number;
}

interface Contents {
  text: string;
  attachments: RoomDraftAttachment[];
  mentionMembershipIds: string[];
}

/**
 * The contents of a request that was sent without an answer. If the message has reached the room, it can be
 * recognised there by them.
 */
export interface RoomMessageTrace {
  text: string;
  attachmentIds: string[];
  /** The newest message of the room that was known when the request was sent. */
  after: RoomSequence;
  /** When the request was sent, by the clock of this device. */
  at: number;
}

/** A message that the user has sent, and that is not known to have reached the room. */
export interface EnteredRoomDraft extends Contents {
  /** By this id the service recognises a repeated request. */
  clientMessageId: string;
  trace?: RoomMessageTrace;
}

/** What the user has written in a room and the service does not have. */
export interface RoomDraft extends Contents {
  /** The first lines of `text` are these messages, which the user has sent already. */
  entered?: EnteredRoomDraft[];
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const textsOf = (value: unknown): string[] => parseList(value, (id) => (isText(id) ? id : null));

function parseAttachment(value: unknown): RoomDraftAttachment | null {
  const { attachmentId, name, mimeType, size } = (value ?? {}) as Partial<RoomDraftAttachment>;
  if (!isText(attachmentId) || !isText(name) || !isText(mimeType)) return null;
  if (size === undefined || !Number.isFinite(size) || size < 0) return null;
  return { attachmentId, name, mimeType, size };
}

const parseContents = (fields: Record<string, unknown>): Contents => ({
  text: textOf(fields.text),
  attachments: parseList(fields.attachments, parseAttachment),
  mentionMembershipIds: textsOf(fields.mentionMembershipIds),
});

function parseTrace(value: unknown): RoomMessageTrace | null {
  if (!isRecord(value) || !/^\d+$/.test(textOf(value.after))) return null;
  return {
    text: textOf(value.text),
    attachmentIds: textsOf(value.attachmentIds),
    after: textOf(value.after),
    at: Number(value.at) || 0,
  };
}

function parseEntered(value: unknown): EnteredRoomDraft | null {
  if (!isRecord(value) || !isText(value.clientMessageId)) return null;
  const trace = parseTrace(value.trace);
  const { clientMessageId } = value;
  return { ...parseContents(value), clientMessageId, ...(trace && { trace }) };
}

const drafts = draftCache<RoomDraft>('vantorel:roomDrafts:v1', (fields) => {
  // Earlier versions stored one sent message as the draft itself.
  const entered = parseList(fields.entered ?? [fields], parseEntered);
  return { ...parseContents(fields), ...(entered.length > 0 && { entered }) };
});

export const hydrateRoomDraftStorage = drafts.hydrate;
export const subscribeRoomDrafts = drafts.subscribe;
export const getRoomDraft = drafts.get;
export const removeRoomDraft = drafts.remove;
export const clearRoomDraftAccount = drafts.clearAccount;
export const clearAllRoomDrafts = drafts.clear;

/** A draft without text and files is removed: mentions alone do not keep one. */
export const saveRoomDraft: (accountId: string, roomId: string, draft: RoomDraft) => void =
  drafts.save;

/** `suppress`: the room is open, so its row in the list shows no draft. */
export function getRoomDraftPreview(accountId: string, roomId: string, suppress = false): string {
  const draft = drafts.get(accountId, roomId);
  if (suppress || !draft) return '';
  if (draft.text.trim()) return trimPreviewText(draft.text);
  return draft.attachments.length > 0 ? '[File]' : '';
}

/** Settles when all that was saved so far is on disk; fails when it could not be written. */
export const roomDraftsWritten = drafts.flush;

/** Does nothing: every saved draft is written at once. `roomDraftsWritten` tells when that is done. */
export async function flushRoomDraftStorage(): Promise<void> {}
