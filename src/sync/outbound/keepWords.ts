import { getChatDraft, removeChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { removeChatOutboundSession } from '@/storage/documents/chatOutbound';
import { typedText, unsentMessages } from './unsentMessages';

/**
 * For a session that is deleted. An agent that starts anew in its room gets another one, and what the
 * person wrote for it waits there. Messages that had not left do too: they were meant for a
 * conversation that is over, so only the person can tell whether they still hold.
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
  // Outside a room no other session will take the words. A chat that is open on this device has read
  // them by now, from the line above, and shows them until it is closed.
  if (!place) removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
