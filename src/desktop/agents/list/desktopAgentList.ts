import { createStore } from 'zustand/vanilla';
import { areAgentsKnown } from '@/agents/list/agentList';
import { rereadLoop } from '@/desktop/bridge/rereadLoop';
import { noteListAnswer } from '@/model/account/listAnswers';
import type { Agent } from '@/model/agent/agent';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import {
  getAgentListSnapshot,
  setAgentListSnapshot,
  subscribeAgentListSnapshots,
} from '@/model/stores/agentListSnapshot';

type Failure = 'agents_pin_failed' | 'agents_delete_failed';

interface DesktopAgentListState {
  agents: readonly Agent[];
  /** Whether the agents are still unknown. */
  loading: boolean;
  /** Whether the last request to the host has failed. */
  failed: boolean;
  /** Which action of the person has failed last. */
  error: Failure | 'failure_unconfirmed' | null;
}

interface DesktopAgentListPorts {
  accountId: string;
  /** Whether this account is still signed in. */
  isSignedIn(): boolean;
  listAgents(): Promise<Agent[]>;
  updateAgent(agentId: string, changes: { pinned: boolean }): Promise<unknown>;
  deleteAgent(agentId: string): Promise<unknown>;
  /** Makes the host compare its data with the service. */
  reconcile(): Promise<unknown>;
  subscribeRevisions(listener: () => void): () => void;
}

/** The account's agents, read from the host. A change is shown when the host announces it. */
export function createDesktopAgentList(ports: DesktopAgentListPorts) {
  const { accountId } = ports;
  const known = () => getAgentListSnapshot(accountId) ?? [];
  const store = createStore<DesktopAgentListState>()(() => ({
    agents: known(),
    loading: !areAgentsKnown(accountId),
    failed: false,
    error: null,
  }));
  const { setState } = store;
  const fail = () => setState({ loading: false, failed: true });
  /** Reads the agents from the host. Replaced each time that the list opens. */
  let readings: ReturnType<typeof rereadLoop<Agent[]>> | undefined;
  let unsubscribe = () => {};
  /** The changes that are under way, such as "pin a". The same change is not requested twice at a time. */
  const running = new Set<string>();

  async function change(
    name: string,
    request: () => Promise<unknown>,
    failure: Failure,
  ): Promise<void> {
    const shown = readings;
    if (!shown || running.has(name) || !ports.isSignedIn()) return;
    running.add(name);
    setState({ error: null });
    try {
      await request();
    } catch (error) {
      // The agent does not exist any more: another device has deleted it, or the answer to an earlier
      // deletion was lost. So the list is read again.
      if (isRefusal(error, 'NOT_FOUND')) void shown.request();
      else if (readings === shown && ports.isSignedIn())
        setState({ error: failureKey(error, failure) });
    } finally {
      running.delete(name);
    }
  }

  return {
    ...readable(store),

    /** Never fails. */
    async retry(): Promise<void> {
      const shown = readings;
      if (!shown || !ports.isSignedIn()) return;
      try {
        await ports.reconcile();
      } catch {
        if (readings === shown && ports.isSignedIn()) fail();
        return;
      }
      await shown.request();
    },

    togglePin: ({ id, pinnedAt }: Agent): Promise<void> =>
      change(
        `${pinnedAt ? 'unpin' : 'pin'} ${id}`,
        () => ports.updateAgent(id, { pinned: !pinnedAt }),
        'agents_pin_failed',
      ),

    remove: ({ id }: Agent): Promise<void> =>
      change(`delete ${id}`, () => ports.deleteAgent(id), 'agents_delete_failed'),

    start(): void {
      const next = rereadLoop({
        isCurrent: ports.isSignedIn,
        read: ports.listAgents,
        show(agents) {
          setAgentListSnapshot(accountId, agents);
          noteListAnswer('agents', 'answered');
          setState({ agents, loading: false, failed: false });
        },
        fail,
      });
      readings = next;
      unsubscribe = endAll(
        ports.subscribeRevisions(() => void next.request()),
        // An agent that is pinned in the sidebar moves in this list too.
        subscribeAgentListSnapshots(() => setState({ agents: known() })),
      );
      void next.request();
    },

    stop(): void {
      unsubscribe();
      readings?.stop();
      readings = undefined;
    },
  };
}
