import type { ChatMessage, ChatQueueEntry, ChatQueueSnapshot } from '@/model/message/chatMessage';

/** A row of the panel of waiting messages. */
type Card = Pick<ChatQueueEntry, 'id' | 'clientMessageId' | 'createdAt'>;

const keyOf = (card: Card) => card.clientMessageId || card.id;

/** A message that has a card is not also shown in the conversation. */
export function withoutPendingCardMessages(
  messages: readonly ChatMessage[],
  cards: readonly Card[],
): ChatMessage[] {
  const keys = new Set(cards.map(keyOf));
  return messages.filter(({ role, id }) => role !== 'user' || !keys.has(id));
}

/** One card for each message, the oldest first; where lists overlap, the earlier list's is kept. */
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

/** Empty (no panel) for an idle agent, unless a message waits inside the agent's own program. */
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
