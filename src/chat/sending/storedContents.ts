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

/** The stored draft, without what has become a message and with what was on its way to be one. */
export function readStoredContents({ accountId, sessionId }: Address): ComposerContents {
  const stored = getChatDraft(accountId, sessionId) ?? { text: '', attachments: [] };
  const sent = new Set(getChatOutboundMessages(accountId, sessionId).map(({ id }) => id));
  const entered = (stored.leaving ?? []).filter(({ id }) => !sent.has(id));
  const typed = stored.becomes && sent.has(stored.becomes) ? null : stored;
  return joinContents([...entered, typed].map(contentsOfDraft));
}

/**
 * The stored draft behind the messages that can no longer be sent, because the app has ended while
 * their files went up. Null when there is nothing of either. `newId` serves a draft without an id.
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
  // Another composer may hold the same text.
  const isSent = held.some(({ id }) => id === stored?.becomes);
  // A chat that was closed a moment ago may have them in the memory of the outbound cache only.
  const leaving = (stored?.leaving ?? []).filter(
    (left) => held.some((message) => message.id === left.id) && !returned.includes(left.id),
  );
  const becomes = (!isSent && stored?.becomes) || newId;
  return { returning, draft: { ...toPersistedDraft(contents), becomes, leaving, returned } };
}
