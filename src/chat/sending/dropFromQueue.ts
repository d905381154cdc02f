import type { ChatSession } from '@/chat/session/chatSession';
import {
  type DurableMessageStatus,
  requestDurableMessageStatus,
} from '@/sync/outbound/durableSend';
import { mutateActiveChatSession } from '@/sync/outbound/mutateActiveChatSession';
import { queueOfAnswer } from './queueOfAnswer';

interface Waiting {
  id: string;
  clientMessageId?: string;
}

/**
 * Has the machine drop a message from its queue. Gives null when it is dropped, and otherwise what
 * the machine knows of it: the answer may be lost, another device may have been quicker, or the agent.
 */
export async function dropFromQueue(
  chat: ChatSession,
  { id, clientMessageId }: Waiting,
): Promise<DurableMessageStatus | null> {
  const identity = chat.identity();
  if (!identity) throw new Error('Not connected');
  const { sessionId } = chat;
  const params = { ...identity, sessionId, queueMessageId: id };
  const answer = await chat
    .send({ type: 'req', method: 'chat.queue.delete', params })
    .catch(() => undefined);
  const queue = answer?.ok && queueOfAnswer(answer, identity);
  if (queue) {
    mutateActiveChatSession(sessionId, (conversation) => {
      conversation.removeQueuedMessage(id);
      conversation.setQueue(queue);
    });
    return null;
  }
  const asked = { ...identity, sessionId, clientMessageId: clientMessageId || id };
  const status = await requestDurableMessageStatus(chat.send, asked);
  return status.state === 'cancelled' ? null : status;
}
