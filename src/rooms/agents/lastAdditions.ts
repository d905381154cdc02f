import { startStopwatch } from '@/model/async/stopwatch';
import type { RoomAgentPorts } from './roomAgentPorts';

/**
 * The service's lists can be several seconds old. A screen may then offer an agent that has already joined the room. So an
 * addition that begins this soon after the last one uses the same idempotency key, and the agent keeps its session.
 */
const LISTS_LAG_MS = 30_000;

interface Addition {
  /** The idempotency key. */
  intentId: string;
  /** Missing if the addition got no answer. The machine may still be adding the agent then. */
  sessionId?: string;
}

/** The last addition of each agent to each room, and how long ago the addition ended. */
const lastAdditions = new Map<string, Addition & { age: () => number }>();

const keyOf = (roomId: string, agentId: string) => JSON.stringify([roomId, agentId]);

/**
 * Returns undefined if the last addition ended too long ago, or if its session is no longer in the room: the agent was
 * removed or restarted since, and the session may be deleted.
 */
export async function recentIntentId(
  { rooms }: RoomAgentPorts,
  roomId: string,
  agentId: string,
): Promise<string | undefined> {
  const last = lastAdditions.get(keyOf(roomId, agentId));
  if (!last || last.age() >= LISTS_LAG_MS) return undefined;
  const hasLeft = last.sessionId && (await rooms.isRoomless(last.sessionId));
  return hasLeft ? undefined : last.intentId;
}

/** Call this when an addition has ended, unless it has certainly failed. */
export function noteAddition(roomId: string, agentId: string, addition: Addition): void {
  lastAdditions.set(keyOf(roomId, agentId), { ...addition, age: startStopwatch() });
}
