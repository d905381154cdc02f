import { isLaunchableAgentType } from '@/model/agent/agentAvailability';

// The app calls nothing in this file. Only named agents join rooms, and `agentInfoSupportsAgent` in
// `model/agent/agentAvailability.ts` decides which agent types can run one.

/** Returns the agent type under which an agent of the given type joins a room, or null if it can't join. */
export function roomRuntimeAgentType(agentType: string): string | null {
  if (agentType === 'claude_code') return 'claude';
  return isLaunchableAgentType(agentType) ? agentType : null;
}

export function isRoomRuntimeAdapter(agentType: string): boolean {
  return roomRuntimeAgentType(agentType) !== null;
}

export function roomRuntimeAdapterForAgent(agentType: string): string | null {
  return isRoomRuntimeAdapter(agentType) ? agentType : null;
}
