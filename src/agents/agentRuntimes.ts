import { agentInfoSupportsAgent, isLaunchableAgentType } from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';

/**
 * A runtime is the program on a machine that does an agent's work, such as Codex. A named agent can use
 * every runtime that a person can start a session with.
 */
export const isCreatableAgentType = isLaunchableAgentType;

export const supportedRuntime = (type: string | null | undefined): string | null =>
  type && isCreatableAgentType(type) ? type : null;

/** The runtimes of a machine that can run a named agent, in the machine's order. */
export const desktopManagedRuntimes = (
  machine: Pick<Machine, 'agents'> | undefined,
): MachineAgentInfo[] => machine?.agents?.filter(agentInfoSupportsAgent) ?? [];

/** The types of the runtimes that can run a named agent. Some machines report only types, no details. */
export function runtimeChoices(machine: Pick<Machine, 'agents' | 'agentList'> | undefined) {
  const types = machine?.agents?.length
    ? desktopManagedRuntimes(machine).map(({ type }) => type)
    : machine?.agentList;
  return [...new Set(types)].filter(isCreatableAgentType);
}
