import { removeChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';

/** Deletes a session for the user, with its draft and its unsent messages. */
export async function deleteSessionAndWords(
  runtime: { deleteSession(sessionId: string, policy: 'auto'): Promise<unknown> },
  accountId: string,
  sessionId: string,
): Promise<void> {
  await runtime.deleteSession(sessionId, 'auto');
  // If the session is itself a draft, its deletion does not go through the engine, which clears these.
  removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
