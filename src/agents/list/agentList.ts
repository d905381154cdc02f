import { createStore } from 'zustand/vanilla';
import {
  deleteAgentWorkspace,
  subscribeAgentDeletions,
  watchAgentChanges,
} from '@/agents/agentChanges';
import type { AgentPorts } from '@/agents/agentPorts';
import { localThenService, logLocalFailure } from '@/agents/localThenService';
import { listAnswers, noteListAnswer } from '@/model/account/listAnswers';
import type { Agent } from '@/model/agent/agent';
import type { ReadList } from '@/model/read/answers';
import { projectAgentWorkspaceRuntimeUnavailable } from '@/model/room/roomAgents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import {
  getAgentListSnapshot,
  setAgentListSnapshot,
  subscribeAgentListSnapshots,
} from '@/storage/documents/agentListSnapshot';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { sortAgents } from './agentListRules';

export interface AgentListState {
  agents: Agent[];
  initialLoadPending: boolean;
  refreshFailed: boolean;
}

/** The service has told the agents, be it to another screen. */
const isKnown = () => listAnswers.getState().agents === 'answered';

export type AgentList = ReturnType<typeof createAgentList>;

/** The agents of one account. What it shows is the account's snapshot, which outlives the screen. */
export function createAgentList(
  ports: AgentPorts,
  tell: (failure: 'agents_pin_failed' | 'agents_delete_failed') => void,
) {
  const { accountId, client, local } = ports;
  const shown = () => getAgentListSnapshot(accountId) ?? [];
  const store = createStore<AgentListState>()(() => ({
    agents: shown(),
    initialLoadPending: !!accountId && !isKnown(),
    refreshFailed: false,
  }));
  const { setState } = store;
  /** A list that was asked for earlier does not bring them back. */
  const deletedIds = new Set<string>();
  /** Pins that the service has yet to confirm. A list that arrives meanwhile does not undo them. */
  const pendingPins = new Map<string, string | null>();
  let end: (() => void) | undefined;
  const isCurrent = () => !!end && ports.isSignedIn();
  const retry = new RetryTimer(() => void loader.load());

  const show = (agents: Agent[]) => setAgentListSnapshot(accountId, agents);

  function showChanged(agentId: string, change: Partial<Agent>): void {
    show(sortAgents(shown().map((held) => (held.id === agentId ? { ...held, ...change } : held))));
  }

  const loader = localThenService<ReadList<Agent>>({
    isCurrent,
    readLocal: () => local.getAgents(accountId),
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
      const unread = listed.dropped ? shown().filter((held) => !isListed(held)) : [];
      show([...listed, ...unread]);
      for (const [agentId, pinnedAt] of pendingPins) showChanged(agentId, { pinnedAt });
    },
  });

  /** After a failure nobody knows yet whether there are any. */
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
      loader.follow();
    },

    async togglePin({ id, pinnedAt: before }: Agent): Promise<void> {
      if (!isCurrent() || pendingPins.has(id)) return;
      const pinnedAt = before ? null : new Date().toISOString();
      pendingPins.set(id, pinnedAt);
      showChanged(id, { pinnedAt });
      const confirmed = await client.updateAgent(id, { pinned: !before }).catch(() => null);
      pendingPins.delete(id);
      if (!ports.isSignedIn()) return;
      showChanged(id, confirmed ?? { pinnedAt: before });
      if (!confirmed) return tell('agents_pin_failed');
      loader.outdate();
      // It may have been deleted meanwhile.
      if (!shown().some((agent) => agent.id === id)) return;
      await local.upsertAgent(accountId, confirmed).catch(logLocalFailure);
    },

    async remove(agent: Agent): Promise<void> {
      if (!isCurrent()) return;
      await deleteAgentWorkspace(ports, agent).catch(() => {
        if (ports.isSignedIn()) tell('agents_delete_failed');
      });
    },

    start(): void {
      end = endAll(
        subscribeAgentListSnapshots(() => {
          setState({ agents: shown(), ...(isKnown() && { initialLoadPending: false }) });
        }),
        subscribeAgentDeletions((agentId) => deletedIds.add(agentId)),
        watchAgentChanges((machineId) => {
          if (!isCurrent()) return;
          if (machineId) {
            show(shown().map((agent) => projectAgentWorkspaceRuntimeUnavailable(agent, machineId)));
          }
          // By itself, without a word of it.
          loader.follow();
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
