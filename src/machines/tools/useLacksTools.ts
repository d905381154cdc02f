import { isMachineReachable } from '@/machines/presence/isMachineReachable';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { isLaunchableAgentType } from '@/model/agent/agentAvailability';
import { useIsDetectingAgents } from '@/model/machine/agentDetections';
import type { Machine } from '@/model/machine/machine';

/**
 * Whether the person has to install an AI tool on the machine before they can start a conversation there, and can do so
 * now. False while the machine looks for its tools, because it may find one.
 */
export function useLacksTools(machine: Machine): boolean {
  const isDetecting = useIsDetectingAgents(machine.id);
  const canInstall = isMachineOwner(machine) && isMachineReachable(machine) && !isDetecting;
  return canInstall && !machine.agentList.some(isLaunchableAgentType);
}
