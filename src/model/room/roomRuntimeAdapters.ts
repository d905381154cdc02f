import { isLaunchableAgentType } from '@/model/agent/agentAvailability';

/** The runtime with which an agent type acts in rooms; null when it cannot. */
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
