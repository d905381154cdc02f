import { stripAttachmentRefs } from '@/model/message/attachment';
import { getChatDraft, removeChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  removeChatOutboundSession,
} from '@/storage/documents/chatOutbound';
import { isOwed } from './outgoingMessage';

/**
 * For a session that is deleted. An agent that starts anew in its room gets another one, and what the
 * person wrote for it waits there. Messages that had not left do too: they were meant for a
 * conversation that is over, so only the person can tell whether they still hold.
 */
export function keepWords(accountId: string, sessionId: string): void {
  const draft = getChatDraft(accountId, sessionId);
  const unsent = getChatOutboundMessages(accountId, sessionId).filter(
    (message) => isOwed(message) && !message.withdrawn,
  );
  const place = draft?.place ?? unsent.find((message) => message.place)?.place;
  if (place) {
    const texts = unsent.map(({ content, attachments = [] }) =>
      stripAttachmentRefs(content, attachments),
    );
    const files = unsent.flatMap(({ attachments = [] }) => attachments);
    saveChatDraft(accountId, sessionId, {
      text: [...texts, draft?.text].filter(Boolean).join('\n\n'),
      attachments: [...files, ...(draft?.attachments ?? [])],
      place,
      isOrphan: true,
    });
  } else removeChatDraft(accountId, sessionId);
  removeChatOutboundSession(accountId, sessionId);
}
