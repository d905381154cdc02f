/** Long, because the machine may have to start the agent's runtime before it can answer. */
export const BINDING_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };

/** An idempotency key: with the same key, the service returns the same new session again. */
export function newAssignmentIntentId(roomId: string, agentId: string, kind?: 'restart'): string {
  const random = Math.random().toString(36).slice(2);
  return [roomId, agentId, ...(kind ? [kind] : []), Date.now(), random].join(':');
}

/** The error of an action with unknown outcome: neither the machine nor the service has answered. */
export const UNKNOWN_RESULT = 'room_agent_result_unknown';
