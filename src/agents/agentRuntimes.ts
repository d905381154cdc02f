import { agentInfoSupportsAgent, isAvailableAgentType } from '@/model/agent/agentAvailability';
import type { Machine } from '@/model/machine/machine';

const CARRY_NO_AGENT = ['manager', 'pi', 'openclaw'];

/** Whether a named agent can run on this type. */
export const isCreatableAgentType = (type: string): boolean =>
  isAvailableAgentType(type) && !CARRY_NO_AGENT.includes(type);

export const supportedRuntime = (type: string | null | undefined): string | null =>
  type && isCreatableAgentType(type) ? type : null;

/** In the machine's order. Its plain list counts only where it describes none of its agents. */
export function runtimeChoices(machine: Pick<Machine, 'agents' | 'agentList'> | undefined) {
  const types = machine?.agents?.length
    ? machine.agents.filter(agentInfoSupportsAgent).map(({ type }) => type)
    : machine?.agentList;
  return [...new Set(types)].filter(isCreatableAgentType);
}
