import { createStore } from 'zustand/vanilla';
import {
  deleteAgentWorkspace,
  subscribeAgentDeletions,
  watchAgentChanges,
} from '@/agents/agentChanges';
import type { AgentPorts } from '@/agents/agentPorts';
import { localThenService } from '@/agents/localThenService';
import { listAnswers, noteListAnswer } from '@/model/account/listAnswers';
import type { Agent } from '@/model/agent/agent';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { ReadList } from '@/model/read/answers';
import { projectAgentWorkspaceRuntimeUnavailable } from '@/model/room/roomAgents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import {
  getAgentListSnapshot,
  setAgentListSnapshot,
  subscribeAgentListSnapshots,
} from '@/model/stores/agentListSnapshot';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { sortAgents } from './agentListRules';
import { agentPinning } from './agentPinning';

export interface AgentListState {
  agents: Agent[];
  initialLoadPending: boolean;
  refreshFailed: boolean;
}

/**
 * Whether this or another screen has loaded the account's agents. An empty list counts only if it came from
 * the service.
 */
export function areAgentsKnown(accountId: string): boolean {
  const held = getAgentListSnapshot(accountId);
  return !!held && (held.length > 0 || listAnswers.getState().agents === 'answered');
}

export type AgentList = ReturnType<typeof createAgentList>;

/** The list of one account's agents. It stays in memory, so the next screen shows it at once. */
export function createAgentList(
  ports: AgentPorts,
  tell: (failure: 'agents_pin_failed' | 'agents_delete_failed' | 'failure_unconfirmed') => void,
) {
  const { accountId, client, local } = ports;
  const shown = () => getAgentListSnapshot(accountId) ?? [];
  const store = createStore<AgentListState>()(() => ({
    agents: shown(),
    initialLoadPending: !!accountId && !areAgentsKnown(accountId),
    refreshFailed: false,
  }));
  const { setState } = store;
  /** The ids of deleted agents. A list that was requested before the deletion may contain them. */
  const deletedIds = new Set<string>();
  let end: (() => void) | undefined;
  const isCurrent = () => !!end && ports.isSignedIn();
  const retry = new RetryTimer(() => void loader.load());

  const show = (agents: Agent[]) => setAgentListSnapshot(accountId, agents);

  function showChanged(agentId: string, change: Partial<Agent>): void {
    show(sortAgents(shown().map((held) => (held.id === agentId ? { ...held, ...change } : held))));
  }

  const loader = localThenService<ReadList<Agent>>({
    isCurrent,
    async readLocal() {
      const agents = await local.getAgents(accountId);
      // The account may have agents although the local copy is empty, so wait for the service.
      return agents.length > 0 ? agents : null;
    },
    async ask() {
      const listed = await client.listAgents();
      const present = listed.filter(({ id }) => !deletedIds.has(id));
      return Object.assign(present, listed.dropped && { dropped: listed.dropped });
    },
    keep(agents) {
      noteListAnswer('agents', 'answered');
      setState({ initialLoadPending: false, refreshFailed: false });
      retry.reset();
      return local.replaceAgents(accountId, agents);
    },
    fail() {
      noteListAnswer('agents', 'failed');
      setState({ refreshFailed: true, initialLoadPending: false });
      retry.schedule();
    },
    show(listed) {
      const isListed = ({ id }: Agent) => listed.some((agent) => agent.id === id);
      // If records of the list could not be read, a missing agent may be one of them. So it stays.
      const missing = listed.dropped ? shown().filter((agent) => !isListed(agent)) : [];
      show([...listed, ...missing]);
      pinning.showPending();
    },
  });

  const pinning = agentPinning(ports, {
    isCurrent,
    has: (agentId) => shown().some(({ id }) => id === agentId),
    change: showChanged,
    invalidate: loader.invalidate,
    tellFailed: (error) => tell(failureKey(error, 'agents_pin_failed')),
  });

  /** Removes the last failure before a new request. An empty list is then shown as loading again. */
  const forgetFailure = () =>
    setState(({ agents, refreshFailed, initialLoadPending }) => ({
      initialLoadPending: initialLoadPending || (refreshFailed && agents.length === 0),
      refreshFailed: false,
    }));

  return {
    ...readable(store),

    load(): Promise<void> {
      forgetFailure();
      return loader.load();
    },

    focus(): void {
      forgetFailure();
      loader.reload();
    },

    togglePin: pinning.toggle,

    /** Also works after the list has closed, because the person may confirm the deletion only then. */
    async remove(agent: Agent): Promise<void> {
      if (!ports.isSignedIn()) return;
      await deleteAgentWorkspace(ports, agent).catch((error) => {
        if (ports.isSignedIn()) tell(failureKey(error, 'agents_delete_failed'));
      });
    },

    start(): void {
      end = endAll(
        subscribeAgentListSnapshots(() => {
          setState({
            agents: shown(),
            ...(areAgentsKnown(accountId) && { initialLoadPending: false }),
          });
        }),
        subscribeAgentDeletions((agentId) => deletedIds.add(agentId)),
        watchAgentChanges((machineId) => {
          if (!isCurrent()) return;
          // The machine was removed, so its agents can't work. Show this before the service answers.
          if (machineId) {
            show(shown().map((agent) => projectAgentWorkspaceRuntimeUnavailable(agent, machineId)));
          }
          loader.reload();
        }),
      );
      void loader.showLocal();
    },
    stop(): void {
      retry.reset();
      end?.();
      end = undefined;
    },
  };
}
