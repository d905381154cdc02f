import {
  type AgentStatusKind,
  getAgentStatusKind,
  groupInstalledAgents,
  type InstalledAgent,
  isAcpAgent,
} from '@/machines/agents/installedAgents';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';

export interface ToolRow extends InstalledAgent {
  name: string;
  isAcp: boolean;
  status: AgentStatusKind;
}

const priority = ({ status }: ToolRow) =>
  status === 'auth_required' ? 0 : status === 'version_mismatch' ? 1 : 2;

/** What needs a sign-in first, then what has the wrong version; otherwise in the machine's order. */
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

const STATUS_LABELS = {
  version_mismatch: 'machine_agent_version_mismatch_badge',
  installed: 'machine_agent_installed',
  auth_required: 'machine_agent_auth_required',
  auth_error: 'ai_setup_state_configuration',
  available: 'machine_agent_available',
} as const;

/** Of a native agent only the credentials were seen: whether it answers is not known. */
export const toolStatusKey = ({ status, isAcp }: ToolRow) =>
  status === 'available' && !isAcp ? 'ai_setup_state_authenticated' : STATUS_LABELS[status];

const CAPABILITY_LABELS = [
  ['listSessions', 'acp_capability_history'],
  ['loadSession', 'acp_capability_import'],
  ['resumeSession', 'acp_capability_resume'],
  ['modelConfig', 'acp_capability_model_config'],
  ['permission', 'acp_capability_permission'],
  ['fileRead', 'acp_capability_file_read'],
  ['fileWrite', 'acp_capability_file_write'],
  ['terminal', 'acp_capability_terminal'],
] as const;

export function capabilityKeys({ acpCapabilities }: MachineAgentInfo) {
  const keys = CAPABILITY_LABELS.filter(([flag]) => acpCapabilities?.[flag]).map(([, key]) => key);
  return keys.length > 0 ? keys : (['acp_capabilities_basic'] as const);
}
