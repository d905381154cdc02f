import type { Attachment } from '@/model/message/attachment';
import { trimPreviewText } from '@/model/message/messagePreview';
import { readSessionLaunch } from '@/model/read/readSessionLaunch';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { isRecord } from '@/model/value/isRecord';
import { type ChatPlace, parseChatPlace } from '@/storage/documents/chatPlace';
import { draftCache } from '@/storage/documents/draftCache';
import {
  parseList,
  parseStoredAttachment,
  type StoredAttachment,
} from '@/storage/documents/storedAttachment';

/** What stands in a composer. */
export interface ComposedDraft {
  text: string;
  attachments: StoredAttachment[];
}

/**
 * What the user has typed into a session's composer and not sent. A text that moves between here and
 * the outbound cache is for a moment in both or in neither document: the ids tell which, should the
 * app die just then.
 */
export interface ChatDraft extends ComposedDraft {
  /** The id of the message that it will be. */
  becomes?: string;
  /** Messages that have been entered, and may not be in the stored outbound cache yet. */
  leaving?: (ComposedDraft & { id: string })[];
  /** Messages that came back, and may still be in the stored outbound cache. */
  returned?: string[];
  place?: ChatPlace;
  /** What its session was made from, while that has no conversation yet. */
  origin?: SessionLaunchPayload;
  /** Its session has been deleted. It goes to the next session of its place. */
  isOrphan?: true;
}

function parseAttachment(value: unknown): StoredAttachment | null {
  const attachment = parseStoredAttachment(value);
  return attachment?.path && attachment.name && attachment.mimeType ? attachment : null;
}

const parseId = (id: unknown) => (typeof id === 'string' && id ? id : null);

const parseComposed = ({ text, attachments }: Record<string, unknown>): ComposedDraft => ({
  text: typeof text === 'string' ? text : '',
  attachments: parseList(attachments, parseAttachment),
});

const drafts = draftCache<ChatDraft>(
  'vantorel:chatDrafts:v2',
  (fields) => {
    const becomes = parseId(fields.becomes);
    const place = parseChatPlace(fields.place);
    const origin = readSessionLaunch(fields.origin);
    const returned = parseList(fields.returned, parseId);
    const leaving = parseList(fields.leaving, (value) => {
      const id = isRecord(value) && parseId(value.id);
      return id ? { id, ...parseComposed(value) } : null;
    });
    return {
      ...parseComposed(fields),
      ...(becomes && { becomes }),
      ...(leaving.length > 0 && { leaving }),
      ...(returned.length > 0 && { returned }),
      ...(place && { place }),
      ...(origin && { origin }),
      ...(fields.isOrphan === true && { isOrphan: true }),
    };
  },
  ({ text, attachments, leaving }) => !text && attachments.length === 0 && !leaving,
);

export const hydrateChatDraftStorage = drafts.hydrate;
export const flushChatDraftStorage = drafts.flush;
export const subscribeChatDrafts = drafts.subscribe;
export const getChatDraft = drafts.get;
export const getChatDrafts = drafts.all;
export const removeChatDraft = drafts.remove;
export const clearChatDraftAccount = drafts.clearAccount;
export const clearAllChatDrafts = drafts.clear;

/** An empty draft is removed. */
export const saveChatDraft: (
  accountId: string,
  sessionId: string,
  draft: Omit<ChatDraft, 'attachments'> & { attachments: readonly Attachment[] },
) => void = drafts.save;

export const getChatDraftPreview = (accountId: string, sessionId: string): string =>
  trimPreviewText(drafts.get(accountId, sessionId)?.text);
