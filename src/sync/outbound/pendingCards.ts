import type { ChatMessage, ChatQueueEntry, ChatQueueSnapshot } from '@/model/message/chatMessage';

/** A row in the panel that lists the waiting messages. */
type Card = Pick<ChatQueueEntry, 'id' | 'clientMessageId' | 'createdAt'>;

const keyOf = (card: Card) => card.clientMessageId || card.id;

/** Removes the messages that have a card, so that they are not shown twice. */
export function withoutPendingCardMessages(
  messages: readonly ChatMessage[],
  cards: readonly Card[],
): ChatMessage[] {
  const keys = new Set(cards.map(keyOf));
  return messages.filter(({ role, id }) => role !== 'user' || !keys.has(id));
}

/**
 * Joins the lists into one with a single card for each message, the oldest first. If several lists have the
 * same message, its card comes from the first of these lists.
 */
export function mergePendingCards<Merged extends Card>(
  waitingHere: readonly Merged[],
  waitingOnMachine: readonly Merged[],
  onTheirWay: readonly Merged[] = [],
): Merged[] {
  const taken = new Set(waitingHere.map(({ id }) => id));
  const isNew = (card: Card) => !taken.has(keyOf(card));
  const fromMachine = waitingOnMachine.filter(isNew);
  for (const card of fromMachine) taken.add(keyOf(card));
  return [...waitingHere, ...fromMachine, ...onTheirWay.filter(isNew)].sort(
    (a, b) => Number(a.createdAt > b.createdAt) - Number(a.createdAt < b.createdAt),
  );
}

/**
 * Returns the waiting messages that the panel shows. While the agent is idle there are none, unless a message
 * waits in the agent's own program. Messages with `hiddenIds` are left out, because the conversation shows them,
 * unless they wait in the agent's own program.
 */
export function getControllablePendingForPanel(
  queue: ChatQueueSnapshot | null | undefined,
  sessionId: string | null | undefined,
  hiddenIds?: ReadonlySet<string> | null,
): ChatQueueEntry[] {
  if (!sessionId || queue?.sessionId !== sessionId) return [];
  const entries = queue.visiblePending ?? queue.controllablePending ?? [];
  const isAtProvider = (entry: ChatQueueEntry) => entry.pendingState === 'provider_queued';
  if (!queue.busy && !entries.some(isAtProvider)) return [];
  return entries.filter((entry) => isAtProvider(entry) || !hiddenIds?.has(entry.id));
}
