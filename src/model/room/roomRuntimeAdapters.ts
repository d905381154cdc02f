import { isAvailableAgentType } from '@/model/agent/agentAvailability';

const NEVER_IN_ROOMS = new Set(['manager', 'pi', 'openclaw']);

/** The runtime with which an agent type acts in rooms; null when it cannot. */
export function roomRuntimeAgentType(agentType: string): string | null {
  if (agentType === 'claude_code') return 'claude';
  return isAvailableAgentType(agentType) && !NEVER_IN_ROOMS.has(agentType) ? agentType : null;
}

export function isRoomRuntimeAdapter(agentType: string): boolean {
  return roomRuntimeAgentType(agentType) !== null;
}

export function roomRuntimeAdapterForAgent(agentType: string): string | null {
  return isRoomRuntimeAdapter(agentType) ? agentType : null;
}
