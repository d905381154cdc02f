import type { ChatAddress } from '@/chat/session/chatSessionContext';
import { filesUnderWay } from '@/chat/uploads/filesUnderWay';
import { type ComposedDraft, getChatDraft } from '@/storage/documents/chatDrafts';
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
 * The texts of the stored draft, each with the id that it has as a message: sent messages that have not reached
 * the outbound cache, and what was typed after them. A text that is already a message of the cache is left out.
 */
function storedTexts({ accountId, sessionId }: Address): (ComposedDraft & { id?: string })[] {
  const stored = getChatDraft(accountId, sessionId);
  if (!stored) return [];
  const sent = getChatOutboundMessages(accountId, sessionId);
  return [...(stored.leaving ?? []), { ...stored, id: stored.becomes }].filter(
    ({ id, text, attachments }) =>
      (text || attachments.length > 0) && !sent.some((message) => message.id === id),
  );
}

export const readStoredContents = (address: Address): ComposerContents =>
  joinContents(storedTexts(address).map(contentsOfDraft));

/**
 * The draft after a restart of the app. If the app ended while files of messages were uploading, these
 * messages can't be sent any more. Their contents are put in front of the stored draft. Returns null if
 * there are neither such messages nor a draft. `newId` is its id if it consists of several texts.
 */
export function draftAfterRestart({ accountId, sessionId }: Address, newId: string) {
  const stored = getChatDraft(accountId, sessionId);
  const held = getChatOutboundMessages(accountId, sessionId);
  const lacksFiles = held.find(({ id, awaitsFiles }) => awaitsFiles && !filesUnderWay.has(id));
  const returning = lacksFiles ? unsentFrom(held, lacksFiles.id) : [];
  if (!stored && returning.length === 0) return null;
  const texts = storedTexts({ accountId, sessionId });
  const contents = joinContents([
    ...returning.map(contentsOfMessage),
    ...texts.map(contentsOfDraft),
  ]);
  const returned = returning.map(({ id }) => id);
  // A single text keeps its id. If the machine has the text after all, for example because a backup was restored,
  // the text is not taken twice.
  const isSingle = returning.length === 0 && texts.length === 1;
  const becomes = (isSingle && texts[0]?.id) || newId;
  // Messages of the outbound cache stay in `leaving`: they may not be on disk yet, for example if their
  // chat was closed a moment ago.
  const leaving = (stored?.leaving ?? []).filter(
    (left) => held.some((message) => message.id === left.id) && !returned.includes(left.id),
  );
  return { returning, draft: { ...toPersistedDraft(contents), becomes, leaving, returned } };
}
