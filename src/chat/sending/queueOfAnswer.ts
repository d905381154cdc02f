import type { ChatQueueSnapshot } from '@/model/chatMessage';
import { echoes } from '@/model/echoes';
import { payloadOf } from '@/model/machineAnswer';
import { readQueue } from '@/model/read/readQueue';
import type { RelayResponseFrame } from '@/model/relayFrame';
import type { PersonalSyncIdentity } from '@/model/sessionSync';

/** The queue that an answer carries, if it comes from the installation that was asked. */
export function queueOfAnswer(
  answer: RelayResponseFrame,
  identity: PersonalSyncIdentity,
): ChatQueueSnapshot | undefined {
  const queue = readQueue(payloadOf(answer).queue);
  return echoes(queue, identity) ? queue : undefined;
}
