import * as read from '@/model/read/fields';
import { persistentMap } from '@/storage/documents/persistentMap';
import type { RoomAgentPorts } from './roomAgentPorts';

/**
 * If an agent is added to a room again soon, both requests carry the same idempotency key, so that the agent joins once.
 * The person may add it again because the first answer was lost, or because a list doesn't show the agent in the room yet.
 */
interface Addition {
  /** The idempotency key. With the same key, the service returns the same session for the agent. */
  intentId: string;
  /** Missing until the agent has certainly been added. */
  sessionId?: string;
  /** Epoch milliseconds. */
  notedAt: number;
}

/** A machine may need two minutes to add an agent, and the service's lists can be several seconds old. */
const REMEMBERED_MS = 180_000;

const readAddition = read.record<Addition>({
  intentId: read.id,
  sessionId: read.nonEmptyText,
  notedAt: read.needed(read.count),
});

function readRecent(value: unknown): Addition | undefined {
  const addition = readAddition(value);
  return addition && Date.now() - addition.notedAt < REMEMBERED_MS ? addition : undefined;
}

const onlyRecent = read.mapOf(readRecent);

/** Stored, because the app may be closed while a machine is adding the agent. */
const additions = persistentMap({ key: 'vantorel:roomAgentAdditions', parse: onlyRecent });

/** The last addition of the agent to the room. */
export function lastAddition({ rooms }: RoomAgentPorts, roomId: string, agentId: string) {
  const key = JSON.stringify([roomId, agentId]);
  return {
    /**
     * The idempotency key that the next addition must repeat. Undefined if the last addition is long ago, or if its
     * session is no longer in the room: the agent was removed or restarted since, and the session may be deleted.
     */
    async keyToRepeat(): Promise<string | undefined> {
      await additions.hydrate();
      const last = readRecent(additions.get()[key]);
      const hasLeft = last?.sessionId && (await rooms.isRoomless(last.sessionId));
      return hasLeft ? undefined : last?.intentId;
    },
    remember: (addition: Omit<Addition, 'notedAt'>): void =>
      additions.update((all) =>
        onlyRecent({ ...all, [key]: { ...addition, notedAt: Date.now() } }),
      ),
  };
}
