import { trimPreviewText } from '@/model/message/messagePreview';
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

/** What the user has typed into a room's composer and not sent. */
export interface RoomDraft {
  text: string;
  attachments: RoomDraftAttachment[];
  mentionMembershipIds: string[];
  /** Once it has been sent without an answer: the id by which the service knows a repeat. */
  clientMessageId?: string;
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

function parseAttachment(value: unknown): RoomDraftAttachment | null {
  const { attachmentId, name, mimeType, size } = (value ?? {}) as Partial<RoomDraftAttachment>;
  if (!isText(attachmentId) || !isText(name) || !isText(mimeType)) return null;
  if (size === undefined || !Number.isFinite(size) || size < 0) return null;
  return { attachmentId, name, mimeType, size };
}

const drafts = draftCache<RoomDraft>('vantorel:roomDrafts:v1', (fields) => ({
  text: typeof fields.text === 'string' ? fields.text : '',
  attachments: parseList(fields.attachments, parseAttachment),
  mentionMembershipIds: parseList(fields.mentionMembershipIds, (id) => (isText(id) ? id : null)),
  ...(isText(fields.clientMessageId) && { clientMessageId: fields.clientMessageId }),
}));

export const hydrateRoomDraftStorage = drafts.hydrate;
export const subscribeRoomDrafts = drafts.subscribe;
export const getRoomDraft = drafts.get;
export const removeRoomDraft = drafts.remove;
export const clearRoomDraftAccount = drafts.clearAccount;
export const clearAllRoomDrafts = drafts.clear;

/** A draft without text and files is removed: mentions alone do not keep one. */
export const saveRoomDraft: (accountId: string, roomId: string, draft: RoomDraft) => void =
  drafts.save;

/** The row of the room that is open suppresses it. */
export function getRoomDraftPreview(accountId: string, roomId: string, suppress = false): string {
  const draft = drafts.get(accountId, roomId);
  if (suppress || !draft) return '';
  if (draft.text.trim()) return trimPreviewText(draft.text);
  return draft.attachments.length > 0 ? '[File]' : '';
}

/** Nobody waits for a draft to be stored. */
export async function flushRoomDraftStorage(): Promise<void> {}
