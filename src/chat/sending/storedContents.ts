import type { ChatAddress } from '@/chat/session/chatSessionContext';
import { filesUnderWay } from '@/chat/uploads/filesUnderWay';
import { getChatDraft } from '@/storage/documents/chatDrafts';
import { getChatOutboundMessages } from '@/storage/documents/chatOutbound';
import { unsentFrom } from '@/sync/outbound/outgoingMessage';
import {
  type ComposerContents,
  contentsOfDraft,
  contentsOfMessage,
  joinContents,
  toPersistedDraft,
} from './composerContents';

type Address = Pick<ChatAddress, 'accountId' | 'sessionId'>;

/**
 * The contents of the stored draft. Sent messages that have not reached the outbound cache are added to
 * them. A draft text that is already a message of the cache is left out.
 */
export function readStoredContents({ accountId, sessionId }: Address): ComposerContents {
  const stored = getChatDraft(accountId, sessionId) ?? { text: '', attachments: [] };
  const sent = new Set(getChatOutboundMessages(accountId, sessionId).map(({ id }) => id));
  const entered = (stored.leaving ?? []).filter(({ id }) => !sent.has(id));
  const typed = stored.becomes && sent.has(stored.becomes) ? null : stored;
  return joinContents([...entered, typed].map(contentsOfDraft));
}

/**
 * The draft after a restart of the app. If the app ended while files of messages were uploading, these
 * messages can't be sent any more. Their contents are put in front of the stored draft. Returns null if
 * there are neither such messages nor a draft. `newId` is used if the draft has no unused id.
 */
export function draftAfterRestart({ accountId, sessionId }: Address, newId: string) {
  const stored = getChatDraft(accountId, sessionId);
  const held = getChatOutboundMessages(accountId, sessionId);
  const lacksFiles = held.find(({ id, awaitsFiles }) => awaitsFiles && !filesUnderWay.has(id));
  const returning = lacksFiles ? unsentFrom(held, lacksFiles.id) : [];
  if (!stored && returning.length === 0) return null;
  const contents = joinContents([
    ...returning.map(contentsOfMessage),
    readStoredContents({ accountId, sessionId }),
  ]);
  const returned = returning.map(({ id }) => id);
  // The draft's id is kept, since another open composer may hold the same text under the same id. Only
  // an id that a message already has is replaced.
  const isSent = held.some(({ id }) => id === stored?.becomes);
  // Messages of the outbound cache stay in `leaving`: they may not be on disk yet, for example if their
  // chat was closed a moment ago.
  const leaving = (stored?.leaving ?? []).filter(
    (left) => held.some((message) => message.id === left.id) && !returned.includes(left.id),
  );
  const becomes = (!isSent && stored?.becomes) || newId;
  return { returning, draft: { ...toPersistedDraft(contents), becomes, leaving, returned } };
}
