import { getChatDraft, removeChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';
import { typedText, unsentMessages } from './unsentMessages';

/**
 * Runs when a session is deleted. If an agent in a room is started anew, it gets a new session. The draft and
 * the unsent messages of the old session are then joined into one draft, which the new session gets. The
 * unsent messages are not sent automatically, because the user wrote them for another conversation.
 */
export function keepDraftForNextSession(accountId: string, sessionId: string): void {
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
  // Outside a room there is no next session, so the draft is removed. It was saved first all the same, because
  // a chat that is still open reads it from there and goes on showing the text.
  if (!place) removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
