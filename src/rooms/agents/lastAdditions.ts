import { startStopwatch } from '@/model/async/stopwatch';

/**
 * The service's lists can be several seconds old. A screen may then offer an agent that has already joined the room. So an
 * addition that begins this soon after the last one uses the same idempotency key, and the agent keeps its session.
 */
const LISTS_LAG_MS = 30_000;

/** The idempotency key of the last addition of each agent to each room, and how long ago the addition ended. */
const lastAdditions = new Map<string, { intentId: string; age: () => number }>();

const keyOf = (roomId: string, agentId: string) => JSON.stringify([roomId, agentId]);

/** Returns undefined if the last addition ended too long ago. */
export function recentIntentId(roomId: string, agentId: string): string | undefined {
  const last = lastAdditions.get(keyOf(roomId, agentId));
  return last && last.age() < LISTS_LAG_MS ? last.intentId : undefined;
}

/** Call this when an addition has ended, also if it has failed: its answer may have been lost. */
export function noteAddition(roomId: string, agentId: string, intentId: string): void {
  lastAdditions.set(keyOf(roomId, agentId), { intentId, age: startStopwatch() });
}

/** Call this when the agent was removed from the room. Its next addition then gets a new session. */
export function forgetAddition(roomId: string, agentId: string): void {
  lastAdditions.delete(keyOf(roomId, agentId));
}
