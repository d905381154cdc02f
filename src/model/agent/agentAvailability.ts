import type { ManagedAgentExecutionMode } from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';

/** The built-in agents that the app offers, in this order. All but "pi" have to be installed on a machine. */
export const AVAILABLE_BUILTIN_AGENT_TYPES: readonly string[] = [
  'pi',
  'claude',
  'codex',
  'workbuddy',
  'cursor',
  'opencode',
  'pi-coding-agent',
];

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
