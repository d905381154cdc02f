import type { ManagedAgentExecutionMode } from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';
import { ownValue } from '@/model/value/ownValue';

interface BuiltinAgent {
  /** The command that starts the agent in a terminal. Only the service's own agent "pi" has none. */
  command?: string;
  /** Whether a person can choose the reasoning effort of the agent's models. */
  hasEfforts?: boolean;
  /** Whether the agent can list its skills and plugins. */
  listsCapabilities?: boolean;
}

/**
 * The built-in agents that the app knows. It offers those that a machine reports, in the machine's order. Only the
 * desktop's list of agents that can still be installed has the order below.
 */
const BUILTIN_AGENTS = {
  pi: {},
  claude: { command: 'claude', hasEfforts: true, listsCapabilities: true },
  codex: { command: 'codex', hasEfforts: true, listsCapabilities: true },
  workbuddy: { command: 'codebuddy', hasEfforts: true, listsCapabilities: true },
  cursor: { command: 'agent' },
  opencode: { command: 'opencode' },
  'pi-coding-agent': { command: 'pi' },
} satisfies Record<string, BuiltinAgent>;

export type BuiltinAgentType = keyof typeof BUILTIN_AGENTS;

export const AVAILABLE_BUILTIN_AGENT_TYPES: readonly string[] = Object.keys(BUILTIN_AGENTS);

/** Returns undefined for agents that are not built in. */
export const builtinAgent = (agentType: string): BuiltinAgent | undefined =>
  ownValue<BuiltinAgent>(BUILTIN_AGENTS, agentType);

/** This agent can be used if a machine already has it, but the app doesn't offer to install it. */
const AVAILABLE_WHEN_INSTALLED = 'gemini';

export function isAvailableAgentType(agentType: string): boolean {
  return (
    AVAILABLE_BUILTIN_AGENT_TYPES.includes(agentType) ||
    agentType === AVAILABLE_WHEN_INSTALLED ||
    /^(?:acp|custom):./.test(agentType)
  );
}

/** "pi" is the service's own agent: it has no program on the machine that a person could start. */
export const isLaunchableAgentType = (agentType: string): boolean =>
  agentType !== 'pi' && isAvailableAgentType(agentType);

export function filterAvailableAgentTypes(agentTypes: readonly string[]): string[] {
  return agentTypes.filter(isAvailableAgentType);
}

export function filterAvailableAgentInfos(infos: readonly MachineAgentInfo[]): MachineAgentInfo[] {
  return infos.filter((info) => isAvailableAgentType(info.type));
}

/** Whether this agent type can run a named agent. */
export function agentInfoSupportsAgent(info: MachineAgentInfo): boolean {
  return isLaunchableAgentType(info.type);
}

/**
 * Every agent type can run with full access. The restricted mode needs a type for which the machine can
 * enforce the restrictions, at least in part.
 */
export function agentInfoSupportsExecutionMode(
  info: MachineAgentInfo,
  mode: ManagedAgentExecutionMode,
): boolean {
  if (!agentInfoSupportsAgent(info)) return false;
  const level = info.managedAgentProtection?.level;
  return mode === 'native-full' || level === 'hard' || level === 'partial';
}
