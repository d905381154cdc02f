import { getChatDraft, removeChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';
import { typedText, unsentMessages } from './unsentMessages';

/**
 * Runs when a session is deleted. An agent in a room gets a new session when it is started anew. The draft
 * and the unsent messages of the old session are then kept as one draft, which the new session takes over.
 * The unsent messages are not sent there by themselves: they were written for a conversation that is over,
 * so the user has to decide.
 */
export function keepWords(accountId: string, sessionId: string): void {
  const draft = getChatDraft(accountId, sessionId);
  const unsent = unsentMessages(accountId, sessionId);
  const place = draft?.place ?? unsent.find((message) => message.place)?.place;
  const files = unsent.flatMap(({ attachments = [] }) => attachments);
  saveChatDraft(accountId, sessionId, {
    text: [...unsent.map(typedText), draft?.text].filter(Boolean).join('\n\n'),
    attachments: [...files, ...(draft?.attachments ?? [])],
    place,
    isOrphan: true,
  });
  // Outside a room no other session takes the draft over, so it is removed. It was saved first all the
  // same: a chat that is open on this device has read it by now, and shows it until the chat is closed.
  if (!place) removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
