import { removeChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';

/** Deletes a session that a person wants gone, with all that they have written there and not sent. */
export async function deleteSessionAndWords(
  runtime: { deleteSession(sessionId: string, policy: 'auto'): Promise<unknown> },
  accountId: string,
  sessionId: string,
): Promise<void> {
  await runtime.deleteSession(sessionId, 'auto');
  // Nothing else clears these for a draft, of whose deletion no engine hears.
  removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
