import type { Attachment } from '@/model/attachment';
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
import {
  parseList,
  parseStoredAttachment,
  type StoredAttachment,
} from '@/storage/storedAttachment';

/** What the user has typed into a session's composer and not sent. */
export interface ChatDraft {
  text: string;
  attachments: StoredAttachment[];
}

function parseAttachment(value: unknown): StoredAttachment | null {
  const attachment = parseStoredAttachment(value);
  return attachment?.path && attachment.name && attachment.mimeType ? attachment : null;
}

function parseDraft(value: unknown): ChatDraft | null {
  if (typeof value !== 'object' || !value || Array.isArray(value)) return null;
  const { text, attachments } = value as Partial<ChatDraft>;
  return {
    text: typeof text === 'string' ? text : '',
    attachments: parseList(attachments, parseAttachment),
  };
}

const drafts = persistentMap<AccountDocument<ChatDraft>>({
  key: 'vantorel:chatDrafts:v2',
  parse: (stored) => parseAccountDocument(stored, parseDraft),
});

export const hydrateChatDraftStorage = drafts.hydrate;
export const clearAllChatDrafts = drafts.clear;
export const subscribeChatDrafts = drafts.subscribe;

export function getChatDraft(accountId: string, sessionId: string): ChatDraft | null {
  const draft = drafts.get()[accountId]?.[sessionId];
  if (!draft) return null;
  return { ...draft, attachments: draft.attachments.map((attachment) => ({ ...attachment })) };
}

export function getChatDraftPreview(accountId: string, sessionId: string): string {
  return trimPreviewText(drafts.get()[accountId]?.[sessionId]?.text);
}

/** An empty draft is removed. */
export function saveChatDraft(
  accountId: string,
  sessionId: string,
  draft: { text: string; attachments: readonly Attachment[] },
): void {
  const next = parseDraft(draft);
  if (!accountId || !sessionId || !next) return;
  if (!next.text && next.attachments.length === 0) {
    removeChatDraft(accountId, sessionId);
    return;
  }
  drafts.update((document) =>
    deepEqual(document[accountId]?.[sessionId], next)
      ? document
      : withEntry(document, accountId, sessionId, next),
  );
}

export function removeChatDraft(accountId: string, sessionId: string): void {
  drafts.update((document) => withoutEntry(document, accountId, sessionId));
}

export function clearChatDraftAccount(accountId: string): void {
  drafts.update((document) => withoutAccount(document, accountId));
}

/** Nobody waits for a draft to be stored. */
export async function flushChatDraftStorage(): Promise<void> {}
