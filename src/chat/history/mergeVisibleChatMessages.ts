import type { ChatMessage } from '@/model/message/chatMessage';

/**
 * The conversation after a reading of the replica. What was shown before the loaded window stays
 * while that window joins it. Inside the window the replica is the truth: beside it stand only the
 * messages that are still `awaited`, by the outbound cache or by the machine's queue.
 */
export function mergeVisibleChatMessages(
  current: readonly ChatMessage[],
  loaded: readonly ChatMessage[],
  awaited: ReadonlySet<string>,
): ChatMessage[] {
  const loadedIds = new Set(loaded.map(({ id }) => id));
  const joins = current.some(({ id }) => loadedIds.has(id));
  const windowStart = loaded[0]?.ts ?? 0;
  const kept = current.filter(
    ({ id, ts, status }) =>
      !loadedIds.has(id) &&
      // A slow clock may date a message of this phone before the window.
      (awaited.has(id) || (joins && ts < windowStart && !isUnconfirmed(status))),
  );
  const newest = loaded.at(-1)?.ts ?? 0;
  // The machine dates a message anew when its turn comes. One that it has not told of yet comes later.
  const placed = kept.map((message, index) =>
    awaited.has(message.id) && message.status !== 'error' && message.ts <= newest
      ? { ...message, ts: newest + 1 + index }
      : message,
  );
  return [...placed, ...loaded].sort((a, b) => a.ts - b.ts);
}

const isUnconfirmed = (status: ChatMessage['status']) =>
  status === 'sending' || status === 'uncertain';
