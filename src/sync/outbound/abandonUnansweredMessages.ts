import {
  flushChatOutboundStorage,
  getChatOutboundAccountIds,
  getChatOutboundMessages,
  getChatOutboundSessionIds,
} from '@/storage/documents/chatOutbound';
import { advanceOutgoingMessage } from './advanceOutgoingMessage';

/**
 * Runs when an update rebuilds the synced data, for the messages of all accounts. In the same update, a machine may
 * lose its data too. If a message that it has already answered were sent again, the agent would answer it twice. So a
 * message that may have arrived is not sent again. If its machine doesn't know it, its text returns to the composer.
 */
export async function abandonUnansweredMessages(): Promise<void> {
  for (const accountId of getChatOutboundAccountIds())
    for (const sessionId of getChatOutboundSessionIds(accountId))
      for (const { id } of getChatOutboundMessages(accountId, sessionId))
        advanceOutgoingMessage({ accountId, sessionId, id }, { type: 'abandoned' });
  // If the disk is full, the document is written later.
  await flushChatOutboundStorage().catch(() => {});
}
