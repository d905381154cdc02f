import {
  getChatDraftAccountIds,
  getChatDrafts,
  saveChatDraft,
} from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  removeChatOutboundMessage,
} from '@/storage/documents/chatOutbound';

/**
 * Earlier versions of the app write drafts and unsent messages one after the other. If such a version ended between the
 * two writes, a text may be in both documents or in none. Then the draft has notes, from which this function finds out
 * where each text belongs:
 *
 * - `becomes` is the id that the draft's text has as a message.
 * - `leaving` has sent messages that may be missing among the unsent messages.
 * - `returned` has the ids of messages whose text is back in the draft.
 */
export function finishOldMoves(): void {
  for (const accountId of getChatDraftAccountIds())
    for (const [sessionId, stored] of getChatDrafts(accountId)) {
      const { leaving = [], returned = [], ...draft } = stored;
      for (const id of returned) removeChatOutboundMessage(accountId, sessionId, id);
      const sent = getChatOutboundMessages(accountId, sessionId).map(({ id }) => id);
      const texts = [...leaving, { ...draft, id: draft.becomes ?? '' }].filter(
        ({ id, text, attachments }) => (text || attachments.length > 0) && !sent.includes(id),
      );
      saveChatDraft(accountId, sessionId, {
        ...draft,
        text: texts.flatMap(({ text }) => text || []).join('\n\n'),
        attachments: texts.flatMap(({ attachments }) => attachments),
        // A single text keeps its id, so that its machine ignores the text if it has it already.
        becomes: texts.length === 1 ? texts[0]?.id : undefined,
      });
    }
}
