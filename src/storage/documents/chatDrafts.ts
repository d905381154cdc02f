import type { Attachment } from '@/model/message/attachment';
import { trimPreviewText } from '@/model/message/messagePreview';
import { draftCache } from '@/storage/documents/draftCache';
import {
  parseList,
  parseStoredAttachment,
  type StoredAttachment,
} from '@/storage/documents/storedAttachment';

/** What the user has typed into a session's composer and not sent. */
export interface ChatDraft {
  text: string;
  attachments: StoredAttachment[];
}

function parseAttachment(value: unknown): StoredAttachment | null {
  const attachment = parseStoredAttachment(value);
  return attachment?.path && attachment.name && attachment.mimeType ? attachment : null;
}

const drafts = draftCache<ChatDraft>('vantorel:chatDrafts:v2', ({ text, attachments }) => ({
  text: typeof text === 'string' ? text : '',
  attachments: parseList(attachments, parseAttachment),
}));

export const hydrateChatDraftStorage = drafts.hydrate;
export const flushChatDraftStorage = drafts.flush;
export const subscribeChatDrafts = drafts.subscribe;
export const getChatDraft = drafts.get;
export const removeChatDraft = drafts.remove;
export const clearChatDraftAccount = drafts.clearAccount;
export const clearAllChatDrafts = drafts.clear;

/** An empty draft is removed. */
export const saveChatDraft: (
  accountId: string,
  sessionId: string,
  draft: { text: string; attachments: readonly Attachment[] },
) => void = drafts.save;

export const getChatDraftPreview = (accountId: string, sessionId: string): string =>
  trimPreviewText(drafts.get(accountId, sessionId)?.text);
