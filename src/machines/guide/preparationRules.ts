import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import { AGENT_VENDOR_PAGES } from '@/service/settings';

type AgentPreparationState =
  | 'offline'
  | 'owner'
  | 'missing'
  | 'version'
  | 'configuration'
  | 'login'
  | 'authenticated'
  | 'unknown';

interface PreparationLinks {
  install: string;
  login: string;
  /** The command for the sign-in, in a terminal on the machine. */
  command?: string;
}

/** Returns the agent's type as it stands in a machine's `agentList`. */
export const normalizeAgentType = (agentType: string): string =>
  agentType.replace(/^builtin:/, '').replace(/^catalog:/, 'acp:');

/**
 * The first problem that keeps the agent from working. "owner" means that only the machine's owner can set
 * the agent up. If no problem is known, the result is "authenticated" or "unknown".
 */
export function getAgentPreparationState(
  machine: Pick<Machine, 'online' | 'role' | 'agentList'>,
  agentType: string,
  info: MachineAgentInfo | undefined,
): AgentPreparationState {
  if (!machine.online) return 'offline';
  if (!isMachineOwner(machine)) return 'owner';
  if (!machine.agentList.includes(agentType)) return 'missing';
  if (info?.runtime?.compatibility === 'version_mismatch') return 'version';
  if (info?.authState === 'error' || info?.config?.status === 'error') return 'configuration';
  if (info?.authState === 'required') return 'login';
  return info?.authState === 'ready' ? 'authenticated' : 'unknown';
}

const codex = { ...AGENT_VENDOR_PAGES.codex, command: 'codex login' };
const claude = { ...AGENT_VENDOR_PAGES.claude, command: 'claude auth login' };
const VENDOR_LINKS = new Map<string, PreparationLinks>([
  ['codex', codex],
  ['codex-acp', codex],
  ['claude', claude],
  ['claude-acp', claude],
  ['cursor', { ...AGENT_VENDOR_PAGES.cursor, command: 'agent login' }],
  ['opencode', { ...AGENT_VENDOR_PAGES.opencode, command: 'opencode auth login' }],
]);

export const getAgentPreparationLinks = (agentType: string): PreparationLinks | undefined =>
  VENDOR_LINKS.get(agentType.replace(/^(builtin|catalog|acp):/, ''));

export const isWindows = (os: string): boolean => /win/i.test(os) && !/darwin/i.test(os);

export const needsWindowsCodexHint = (
  os: string,
  agentType: string,
  state: AgentPreparationState,
): boolean =>
  state === 'missing' && isWindows(os) && agentType.replace(/^(builtin|catalog):/, '') === 'codex';
