import { isLaunchableAgentType } from '@/model/agent/agentAvailability';

/** The agent type that runs in a room for the given one. Null if the given type cannot join rooms. */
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
