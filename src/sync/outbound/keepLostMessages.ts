import { flushChatOutboundStorage, getKeptChatMessages } from '@/storage/documents/chatOutbound';
import { advanceOutgoingMessage } from './advanceOutgoingMessage';
import { idsOfOutgoingMessage } from './outgoingMessage';

/**
 * Runs when a machine has lost a conversation. The texts of the messages that it may have had will return to the
 * composer. Returns all ids of these messages.
 */
export async function keepLostMessages(accountId: string, sessionId: string): Promise<string[]> {
  const messages = getKeptChatMessages(accountId, sessionId);
  for (const { id } of messages)
    advanceOutgoingMessage({ accountId, sessionId, id }, { type: 'lost' });
  // If the disk is full, the document is written later.
  await flushChatOutboundStorage().catch(() => {});
  return messages.flatMap(idsOfOutgoingMessage);
}
