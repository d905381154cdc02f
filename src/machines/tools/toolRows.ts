import {
  type AgentStatusKind,
  getAgentStatusKind,
  groupInstalledAgents,
  type InstalledAgent,
  isAcpAgent,
} from '@/machines/agents/installedAgents';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine } from '@/model/machine/machine';

export interface ToolRow extends InstalledAgent {
  name: string;
  isAcp: boolean;
  status: AgentStatusKind;
}

const priority = ({ status }: ToolRow) =>
  status === 'auth_required' ? 0 : status === 'version_mismatch' ? 1 : 2;

/** Agents that need a sign-in come first, then those with a wrong version, then all others. */
export function listToolRows(machine: Pick<Machine, 'agentList' | 'agents' | 'online'>): ToolRow[] {
  return groupInstalledAgents(machine)
    .all.map((agent) => ({
      ...agent,
      name: getAgentDisplayName(agent.type, agent.info?.display?.name),
      isAcp: isAcpAgent(agent),
      status: getAgentStatusKind(machine.online, agent.info),
    }))
    .sort((one, other) => priority(one) - priority(other));
}
