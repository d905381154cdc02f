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
  /** Messages on their way out of the composer or back into it. Should the app die, it may hold them twice. */
  moving?: string[];
}

function parseAttachment(value: unknown): StoredAttachment | null {
  const attachment = parseStoredAttachment(value);
  return attachment?.path && attachment.name && attachment.mimeType ? attachment : null;
}

const drafts = draftCache<ChatDraft>('vantorel:chatDrafts:v2', (fields) => {
  const moving = parseList(fields.moving, (id) => (typeof id === 'string' ? id : null));
  return {
    text: typeof fields.text === 'string' ? fields.text : '',
    attachments: parseList(fields.attachments, parseAttachment),
    ...(moving.length > 0 && { moving }),
  };
});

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
  draft: { text: string; attachments: readonly Attachment[]; moving?: readonly string[] },
) => void = drafts.save;

export const getChatDraftPreview = (accountId: string, sessionId: string): string =>
  trimPreviewText(drafts.get(accountId, sessionId)?.text);
