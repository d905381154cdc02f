import { createStore } from 'zustand/vanilla';
import { rereadLoop } from '@/desktop/bridge/rereadLoop';
import type { Agent } from '@/model/agent/agent';
import { readable } from '@/model/screen/screenModel';

interface DesktopAgentDetailState {
  /** The agent as the host last reported it. */
  agent: Agent | null;
  repairing: boolean;
  /** Whether the last read failed or found no agent. */
  failed: boolean;
}

interface DesktopAgentDetailPorts {
  /** Whether the account that opened the agent's page is still signed in. */
  isSignedIn(): boolean;
  getAgent(agentId: string): Promise<Agent | null>;
  recoverAgent(agentId: string): Promise<{ id: string }>;
  /** Makes the host compare its data with the service. */
  reconcile(): Promise<unknown>;
  subscribeRevisions(listener: () => void): () => void;
  /** Called if the account may not see the agent. */
  onUnavailable(): void;
  onRepairFailed(error: unknown): void;
}

const isForbidden = (error: unknown): boolean =>
  ['AUTH_REQUIRED', 'FORBIDDEN'].includes((error as { code?: string } | null)?.code ?? '');

export function createDesktopAgentDetail(agentId: string, ports: DesktopAgentDetailPorts) {
  const store = createStore<DesktopAgentDetailState>()(() => ({
    agent: null,
    repairing: false,
    failed: false,
  }));
  const { getState, setState } = store;
  /** Reads the agent from the host. Replaced each time that the agent's page opens. */
  let readings: ReturnType<typeof rereadLoop<Agent | null>> | undefined;
  let unsubscribe = () => {};

  function fail(error: unknown): void {
    setState({ failed: true });
    if (!isForbidden(error)) return;
    setState({ agent: null });
    ports.onUnavailable();
  }

  /** Never fails. */
  async function refresh(): Promise<void> {
    const shown = readings;
    if (!shown || !ports.isSignedIn()) return;
    await ports.reconcile().catch(() => {});
    await shown.request();
  }

  return {
    ...readable(store),
    refresh,

    /** Makes the host restart the agent's program. Never fails. */
    async repair(): Promise<void> {
      const shown = readings;
      const isWanted = () => readings === shown && ports.isSignedIn();
      const { agent, repairing } = getState();
      if (!shown || !isWanted() || repairing || agent?.repairAction !== 'retry') return;
      setState({ repairing: true });
      try {
        const { id } = await ports.recoverAgent(agentId);
        if (id !== agentId) throw new Error('Agent recovery identity is invalid.');
        if (isWanted()) await refresh();
      } catch (error) {
        if (!isWanted()) return;
        if (isForbidden(error)) fail(error);
        else ports.onRepairFailed(error);
      } finally {
        if (isWanted()) setState({ repairing: false });
      }
    },

    start(): void {
      const next = rereadLoop({
        isCurrent: ports.isSignedIn,
        read: () => ports.getAgent(agentId),
        show(agent) {
          if (agent && agent.id !== agentId) setState({ failed: true });
          else setState({ agent, failed: !agent });
        },
        fail,
      });
      readings = next;
      setState({ repairing: false });
      unsubscribe = ports.subscribeRevisions(() => void next.request());
      void next.request();
    },

    stop(): void {
      unsubscribe();
      readings?.stop();
      readings = undefined;
    },
  };
}
