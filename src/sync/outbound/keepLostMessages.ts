import type { PersonalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { flushChatOutboundStorage, getKeptChatMessages } from '@/storage/documents/chatOutbound';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { advanceOutgoingMessage } from './advanceOutgoingMessage';
import { idsOfOutgoingMessage, replicatedAs } from './outgoingMessage';

/**
 * Runs when a machine has lost a conversation. The messages that it may have had, and that the stored conversation
 * doesn't show, will return to the composer. Returns all ids of the user's messages.
 */
export async function keepLostMessages(
  store: Pick<PersonalSessionBodyStore, 'getMessages'>,
  accountId: string,
  sessionId: string,
): Promise<string[]> {
  // The agent's run is probably lost too.
  getSyncEngine()?.doubtRun(sessionId);
  const messages = getKeptChatMessages(accountId, sessionId);
  const messageIds = messages.flatMap(idsOfOutgoingMessage);
  const stored = await store.getMessages(accountId, sessionId, { messageIds });
  const arrived = replicatedAs(stored.filter(({ role }) => role === 'user'));
  for (const { id } of messages) {
    advanceOutgoingMessage({ accountId, sessionId, id }, arrived);
    advanceOutgoingMessage({ accountId, sessionId, id }, { type: 'lost' });
  }
  // If the disk is full, the document is written later.
  await flushChatOutboundStorage().catch(() => {});
  return messageIds;
}
