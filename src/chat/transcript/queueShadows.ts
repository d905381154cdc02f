import {
  type ChatMessage,
  type ChatQueueSnapshot,
  queuedContent,
} from '@/model/message/chatMessage';

/**
 * The replica holds a waiting message too, and its copy is no row either:
 * - where the machine gives ids of its own, only the text tells that it is the card's message;
 * - when the card has gone, the replica learns a moment later whether it runs or was taken back.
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
