/** A machine may have to start the agent's runtime before it answers. */
export const BINDING_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };

/** Names one attempt to give an agent a session in a room; by it a repeat is known. */
export function newAssignmentIntentId(roomId: string, agentId: string, kind?: 'restart'): string {
  const random = Math.random().toString(36).slice(2);
  return [roomId, agentId, ...(kind ? [kind] : []), Date.now(), random].join(':');
}

/** Why an action has failed whose outcome neither the machine nor the service could tell. */
export const UNKNOWN_RESULT = 'room_agent_result_unknown';
