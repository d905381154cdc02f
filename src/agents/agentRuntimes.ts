import { agentInfoSupportsAgent, isLaunchableAgentType } from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';

/** A named agent runs on whatever a person could start there. */
export const isCreatableAgentType = isLaunchableAgentType;

export const supportedRuntime = (type: string | null | undefined): string | null =>
  type && isCreatableAgentType(type) ? type : null;

/** The runtimes that a machine describes and that can carry an agent, in the machine's order. */
export const desktopManagedRuntimes = (
  machine: Pick<Machine, 'agents'> | undefined,
): MachineAgentInfo[] => machine?.agents?.filter(agentInfoSupportsAgent) ?? [];

/** Their types. The machine's plain list counts only where it describes none of its agents. */
export function runtimeChoices(machine: Pick<Machine, 'agents' | 'agentList'> | undefined) {
  const types = machine?.agents?.length
    ? desktopManagedRuntimes(machine).map(({ type }) => type)
    : machine?.agentList;
  return [...new Set(types)].filter(isCreatableAgentType);
}
