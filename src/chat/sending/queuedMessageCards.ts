import type { ChatMessage, ChatQueueEntry, ChatQueueSnapshot } from '@/model/message/chatMessage';
import { buildSessionPreview } from '@/sync/outbound/chatSendRules';
import { getControllablePendingForPanel, mergePendingCards } from '@/sync/outbound/pendingCards';

/** A row of the panel of waiting messages. */
export interface QueuedMessageCard extends ChatQueueEntry {
  /** False while the message is on its way to the queue. */
  canDelete?: boolean;
  canPromote?: boolean;
}

type Written = Pick<ChatMessage, 'id' | 'ts' | 'content' | 'attachments'>;

interface Sources {
  sessionId: string;
  waitingHere: readonly Written[];
  queue: ChatQueueSnapshot | null;
  directIds: ReadonlySet<string>;
  optimistic: Written | null;
}

export function queuedMessageCards(sources: Sources): QueuedMessageCard[] {
  const { sessionId, waitingHere, queue, directIds, optimistic } = sources;
  const cardOf = (message: Written): QueuedMessageCard => ({
    id: message.id,
    clientMessageId: message.id,
    sessionId,
    text: buildSessionPreview(message) ?? '',
    attachments: message.attachments,
    createdAt: new Date(message.ts).toISOString(),
  });
  return mergePendingCards<QueuedMessageCard>(
    waitingHere.map(cardOf),
    getControllablePendingForPanel(queue, sessionId, directIds),
    optimistic ? [{ ...cardOf(optimistic), canDelete: false, canPromote: false }] : [],
  );
}
