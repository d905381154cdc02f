import {
  type ChatMessage,
  type ChatQueueSnapshot,
  queuedContent,
} from '@/model/message/chatMessage';

/**
 * Hides rows of queued messages. A queued message is shown as a card, and the replica's copy of the
 * message must not be shown as a row as well.
 * - If the machine gives the copy another id, the copy is recognised by its text.
 * - The copy stays hidden when the card has disappeared. A moment later the replica reports whether the
 *   message is being answered or was deleted.
 */
export function createQueueShadowFilter() {
  const cardIds = new Set<string>();
  const cardTexts = new Set<string>();

  return (
    messages: readonly ChatMessage[],
    queue: ChatQueueSnapshot | null,
    cards: readonly { id: string }[],
  ): readonly ChatMessage[] => {
    if (!queue) return messages;
    const waitingIds = new Set<string>();
    const waitingTexts = new Set<string>();
    for (const entry of queue.pending) {
      const id = entry.clientMessageId || entry.id;
      const { content } = queuedContent(entry);
      waitingIds.add(id);
      waitingTexts.add(content);
      if (!cards.some((card) => card.id === entry.id)) continue;
      cardIds.add(id);
      cardTexts.add(content);
    }
    return messages.filter(({ id, content, status, deliveryState }) => {
      // `withoutPendingCardMessages` decides about messages that are in the queue under their own id.
      if (status !== 'sending' || waitingIds.has(id)) return true;
      const isTwin = waitingTexts.has(content) || cardTexts.has(content);
      return !cardIds.has(id) && !(deliveryState === 'queued' && isTwin);
    });
  };
}
