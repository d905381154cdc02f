import {
  type ChatMessage,
  type ChatQueueSnapshot,
  queuedContent,
} from '@/model/message/chatMessage';

/**
 * A queued message is shown as a card. The replica holds a copy of the message, which must not become a
 * row as well:
 * - Where the machine gives ids of its own, only the text tells that the copy belongs to the card.
 * - When the card has gone, it takes a moment until the replica tells whether the message runs or was
 *   deleted.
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
      if (status !== 'sending' || waitingIds.has(id)) return true;
      const isTwin = waitingTexts.has(content) || cardTexts.has(content);
      return !cardIds.has(id) && !(deliveryState === 'queued' && isTwin);
    });
  };
}
