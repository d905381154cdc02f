import type { ChatMessage } from '@/model/message/chatMessage';

/**
 * Returns the messages to show after `loaded` was read from the replica. These are the loaded messages, and
 * from the `current` ones:
 * - those that are older than the loaded ones, if at least one message is in both lists
 * - those that are `awaited`, because they are still in the outbound cache or in the machine's queue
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
      // An unconfirmed message never counts as older, because its time comes from this phone's clock, which
      // may be slow.
      (awaited.has(id) || (joins && ts < windowStart && !isUnconfirmed(status))),
  );
  const newest = loaded.at(-1)?.ts ?? 0;
  // The machine gives a message a new time when its turn comes. Until that time is known, the message
  // stays below the others.
  const placed = kept.map((message, index) =>
    awaited.has(message.id) && message.status !== 'error' && message.ts <= newest
      ? { ...message, ts: newest + 1 + index }
      : message,
  );
  return [...placed, ...loaded].sort((a, b) => a.ts - b.ts);
}

const isUnconfirmed = (status: ChatMessage['status']) =>
  status === 'sending' || status === 'uncertain';
