import type { MachineRelay } from '@/sync/relay/createUseRelay';
import { useModel } from '@/ui/useModel';
import {
  type AgentCapabilities,
  type CapabilityOwner,
  createAgentCapabilities,
} from './agentCapabilities';

const nothing = () => null;

/**
 * A new list does not redraw the calling component, because only the sheet subscribes to the model's state.
 */
export function useAgentCapabilities(
  { agentType, machineId, workDir }: CapabilityOwner,
  channel: MachineRelay,
): AgentCapabilities {
  const [, picker] = useModel(
    (latest: () => MachineRelay) =>
      createAgentCapabilities({ agentType, machineId, workDir }, latest),
    [agentType, machineId, workDir],
    { inputs: channel, select: nothing },
  );
  return picker;
}
