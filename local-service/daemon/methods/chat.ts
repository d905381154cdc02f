import { randomUUID } from 'node:crypto';
import type { Attachment } from '@/model/message/attachment';
import type { Delivery } from '../agent';
import type { Methods, SessionRequest } from '../method';

interface QueueRequest extends SessionRequest {
  queueMessageId: string;
}

interface Content {
  text: string;
  attachments?: Attachment[];
}

/** Sends messages to a session's agent, changes the queue, stops the agent and answers its questions. */
export const chatMethods: Methods = {
  'chat.enqueue': (
    request: SessionRequest & Content & { clientMessageId: string; queueMessageId?: string },
    daemon,
  ) => {
    const { sessionId, text, clientMessageId, attachments = [] } = request;
    const delivery = daemon.openSession(sessionId).agent.enqueue({
      clientMessageId,
      queueMessageId: request.queueMessageId ?? clientMessageId,
      messageId: daemon.messageIds === 'client' ? clientMessageId : `message_${randomUUID()}`,
      text,
      attachments,
    });
    return { ...acknowledge(sessionId, delivery), queue: daemon.queueOf(sessionId) };
  },

  'session.message.status': (request: SessionRequest & { clientMessageId: string }, daemon) => {
    const { sessionId, clientMessageId } = request;
    const delivery = daemon.openSession(sessionId).agent.delivery(clientMessageId);
    if (!delivery) return { sessionId, clientMessageId, state: 'not_found' };
    return { ...acknowledge(sessionId, delivery), state: delivery.deliveryState };
  },

  'chat.abort': ({ sessionId }: SessionRequest, daemon) => {
    daemon.openSession(sessionId).agent.stop();
    return {};
  },

  'chat.queue.get': ({ sessionId }: SessionRequest, daemon) => ({
    queue: daemon.queueOf(sessionId),
  }),

  'chat.queue.delete': ({ sessionId, queueMessageId }: QueueRequest, daemon) => {
    daemon.openSession(sessionId).agent.cancel(queueMessageId);
    return { queue: daemon.queueOf(sessionId) };
  },

  'chat.queue.promote': ({ sessionId, queueMessageId }: QueueRequest, daemon) => {
    daemon.openSession(sessionId).agent.promote(queueMessageId);
    return { queue: daemon.queueOf(sessionId) };
  },

  'chat.queue.edit': (request: QueueRequest & Content, daemon) => {
    const { sessionId, queueMessageId, text, attachments = [] } = request;
    daemon.openSession(sessionId).agent.edit(queueMessageId, text, attachments);
    return { queue: daemon.queueOf(sessionId) };
  },

  'agent.permission.respond': (
    request: SessionRequest & { permissionId: string; optionId: string },
    daemon,
    caller,
  ) => {
    daemon.requireSession(request.sessionId, caller);
    daemon.openSession(request.sessionId).agent.decide(request.permissionId, request.optionId);
    return {};
  },
};

function acknowledge(sessionId: string, delivery: Delivery) {
  const { text, attachments, ...acknowledgement } = delivery;
  return { sessionId, ...acknowledgement };
}
