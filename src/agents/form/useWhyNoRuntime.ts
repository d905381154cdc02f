import { runtimeChoices } from '@/agents/agentRuntimes';
import { isMachineReachable } from '@/machines/presence/isMachineReachable';
import { useIsDetectingAgents } from '@/model/machine/agentDetections';
import type { Machine } from '@/model/machine/machine';

/** The text for a machine that offers no runtime to choose: what the person can do, or has to wait for. */
export function useWhyNoRuntime(machine: Machine | undefined) {
  const isDetecting = useIsDetectingAgents(machine?.id ?? '');
  if (!machine) return null;
  if (isDetecting) return 'machine_agents_detecting';
  // An old daemon lists its runtimes without the details that an agent's permissions need.
  if (runtimeChoices(machine).length > 0) return 'agents_permission_update_required_message';
  return isMachineReachable(machine) ? 'agents_no_tools' : 'agents_validation_machine_unreachable';
}
