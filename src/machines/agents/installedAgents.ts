import { filterAvailableAgentTypes } from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';

export interface InstalledAgent {
  type: string;
  /** Undefined if the machine reports nothing but the agent's type. */
  info: MachineAgentInfo | undefined;
}

export type AgentStatusKind =
  'version_mismatch' | 'installed' | 'auth_error' | 'auth_required' | 'available';

export const isAcpAgent = ({ type, info }: InstalledAgent): boolean =>
  info?.integration === 'acp' || type.startsWith('acp:');

/** A machine's agents, in the machine's order. `acp` are those with the protocol ACP, `deep` all others. */
export function groupInstalledAgents(machine: Pick<Machine, 'agentList' | 'agents'> | undefined) {
  const all = filterAvailableAgentTypes(machine?.agentList ?? []).map(
    (type): InstalledAgent => ({ type, info: machine?.agents?.find((info) => info.type === type) }),
  );
  return { all, deep: all.filter((agent) => !isAcpAgent(agent)), acp: all.filter(isAcpAgent) };
}

/** The sign-in state of an offline machine may be out of date, so it is ignored. */
export function getAgentStatusKind(
  online: boolean,
  info: MachineAgentInfo | undefined,
): AgentStatusKind {
  if (info?.runtime?.compatibility === 'version_mismatch') return 'version_mismatch';
  if (!online || !info?.authState || info.authState === 'unknown') return 'installed';
  if (info.authState === 'error') return 'auth_error';
  return info.authState === 'required' ? 'auth_required' : 'available';
}
