import { payloadOf } from '@/model/machine/machineAnswer';
import type { ChatQueueSnapshot } from '@/model/message/chatMessage';
import { readQueue } from '@/model/read/readQueue';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import { echoes } from '@/model/value/echoes';

/** The queue in a machine's answer. Undefined if the daemon is not the installation that was asked. */
export function queueOfAnswer(
  answer: RelayResponseFrame,
  identity: PersonalSyncIdentity,
): ChatQueueSnapshot | undefined {
  const queue = readQueue(payloadOf(answer).queue);
  return echoes(queue, identity) ? queue : undefined;
}
