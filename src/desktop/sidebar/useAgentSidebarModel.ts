import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { type AgentListUiState, resolveAgentListUiState } from '@/agents/list/agentListRules';
import { useAgentList } from '@/agents/list/useAgentList';
import type { Agent } from '@/model/agent/agent';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';

export interface AgentSidebarModel {
  agents: readonly Agent[];
  state: AgentListUiState;
  retry(): Promise<void>;
}

/** The account's agents, asked for anew with each change of place. */
export function useAgentSidebarModel(): AgentSidebarModel {
  const pathname = usePathname();
  const isOffline = useNetworkStatus() === 'offline';
  const [{ agents, ...flags }, list] = useAgentList();
  // That there are none is known without a network too, once it has been told.
  const offline = isOffline && (agents.length > 0 || flags.refreshFailed);
  // biome-ignore lint/correctness/useExhaustiveDependencies(pathname): each change of place asks anew
  useEffect(() => list.focus(), [list, pathname]);
  const state = resolveAgentListUiState({ ...flags, offline, count: agents.length });
  return { agents, state, retry: list.load };
}
