import type { Agent } from '@/model/agent/agent';
import { createListeners } from '@/model/screen/eventBus';
import { deepEqual } from '@/model/value/deepEqual';

/** The agents in a list, and the account to which they belong. */
export interface AgentListSnapshot {
  accountId: string | null;
  agents: Agent[];
}

const snapshots = new Map<string, Agent[]>();
const { publish: notify, subscribe } = createListeners();

export const getAgentListSnapshot = (accountId: string | null | undefined): Agent[] | null =>
  (accountId && snapshots.get(accountId)) || null;

export function setAgentListSnapshot(accountId: string | null | undefined, agents: Agent[]): void {
  if (!accountId || deepEqual(snapshots.get(accountId), agents)) return;
  snapshots.set(accountId, agents);
  notify();
}

export const subscribeAgentListSnapshots = subscribe;

export function clearAgentListSnapshots(): void {
  snapshots.clear();
  notify();
}

// The app doesn't call the functions below, because it makes a new list for each account: see
// `agents/list/agentList.ts`.

/** After another account has signed in, returns a new state, which begins with the agents in `fallback`. */
export const switchAgentListAccount = (
  state: AgentListSnapshot,
  accountId: string | null,
  fallback?: Agent[] | null,
): AgentListSnapshot =>
  state.accountId === accountId ? state : { accountId, agents: fallback ?? [] };

/** Puts a loaded list into the state, unless another account has signed in since the request. */
export const applyAgentListResult = (
  state: AgentListSnapshot,
  accountId: string | null,
  agents: Agent[],
): AgentListSnapshot => updateAgentListForAccount(state, accountId, () => agents);

export const updateAgentListForAccount = (
  state: AgentListSnapshot,
  accountId: string | null,
  update: (agents: Agent[]) => Agent[],
): AgentListSnapshot =>
  accountId && state.accountId === accountId ? { accountId, agents: update(state.agents) } : state;
