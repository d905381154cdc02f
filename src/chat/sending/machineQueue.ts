import type { ChatSession } from '@/chat/session/chatSession';
import type { ChatQueueSnapshot } from '@/model/message/chatMessage';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import type { AccountMachineRequestMethod } from '@/sync/account/machineRequestMethods';
import { queueOfAnswer } from './queueOfAnswer';

/** A conversation whose queue is read or changed. It need not be open. */
export type QueuedChat = Pick<ChatSession, 'sessionId' | 'identity' | 'send' | 'change'>;

function identityOf(chat: QueuedChat): PersonalSyncIdentity {
  const identity = chat.identity();
  if (!identity) throw new Error('Not connected');
  return identity;
}

function queueIn(
  answer: RelayResponseFrame,
  identity: PersonalSyncIdentity,
  request: string,
): ChatQueueSnapshot {
  const queue = queueOfAnswer(answer, identity);
  if (!queue) throw new Error(`Queued message ${request} was not acknowledged`);
  return queue;
}

/** Asks the machine for the messages that wait there for the agent. */
export async function readMachineQueue(
  chat: QueuedChat,
  identity = identityOf(chat),
): Promise<ChatQueueSnapshot> {
  const params = { ...identity, sessionId: chat.sessionId };
  const answer = await chat.send({ type: 'req', method: 'chat.queue.get', params });
  return queueIn(answer, identity, 'list');
}

/**
 * Changes the queue on the machine, and returns the new one. `name` is the change's name in the log. `isMade` tells
 * whether a queue has the change.
 */
export async function changeMachineQueue(
  chat: QueuedChat,
  method: AccountMachineRequestMethod,
  change: { name: string; params: Record<string, unknown> },
  isMade: (queue: ChatQueueSnapshot) => boolean,
): Promise<ChatQueueSnapshot> {
  const identity = identityOf(chat);
  const params = { ...identity, sessionId: chat.sessionId, ...change.params };
  return chat.change(
    async (send) => queueIn(await send({ type: 'req', method, params }), identity, change.name),
    {
      async find() {
        const queue = await readMachineQueue(chat, identity);
        return isMade(queue) ? queue : null;
      },
    },
  );
}
