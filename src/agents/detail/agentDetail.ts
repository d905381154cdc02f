import { createStore } from 'zustand/vanilla';
import { keepAgent, watchAgentChanges } from '@/agents/agentChanges';
import { agentLoader } from '@/agents/agentLoader';
import type { AgentPorts } from '@/agents/agentPorts';
import type { Agent } from '@/model/agent/agent';
import { projectAgentWorkspaceRuntimeUnavailable } from '@/model/room/roomAgents';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';

export interface AgentDetailState {
  agent: Agent | null;
  /** Whether the last request to the service has failed. */
  failed: boolean;
  repairing: boolean;
}

interface Screen {
  /** Called when the agent was deleted, to close the screen. */
  onUnavailable(): void;
  onRepairFailed(error: unknown): void;
}

export function createAgentDetail(ports: AgentPorts, agentId: string, screen: Screen) {
  const store = createStore<AgentDetailState>()(() => ({
    agent: null,
    failed: false,
    repairing: false,
  }));
  const { getState, setState } = store;
  let end: (() => void) | undefined;
  let isInFront = false;
  let isGone = false;
  const isCurrent = () => !!end && ports.isSignedIn();

  /**
   * Closes this screen, but only while it is in front, because `onUnavailable` closes the screen that is on
   * top.
   */
  function leave(): void {
    if (!isInFront) return;
    isInFront = false;
    screen.onUnavailable();
  }

  const loader = agentLoader(ports, agentId, {
    isCurrent,
    show: (agent) => setState({ agent, failed: false }),
    fail(gone) {
      isGone ||= gone;
      if (isGone) leave();
      else setState({ failed: true });
    },
  });

  return {
    ...readable(store),
    refresh: loader.load,
    retry(): void {
      setState({ failed: false });
      void loader.load();
    },

    focus(): () => void {
      isInFront = true;
      void loader.showLocal();
      void loader.load();
      // Lets everything that shows a room load again. This page also shows the agent's work in rooms.
      publishRoomSyncRequest('tab-focused');
      return () => {
        isInFront = false;
      };
    },

    async repair(): Promise<void> {
      const { agent, repairing } = getState();
      if (repairing || agent?.repairAction !== 'retry' || !isCurrent()) return;
      setState({ repairing: true });
      try {
        const repaired = await ports.client.recoverAgent(agentId);
        if (isCurrent()) setState({ agent: repaired });
        if (ports.isSignedIn()) await keepAgent(ports, repaired);
      } catch (error) {
        if (isCurrent()) screen.onRepairFailed(error);
      } finally {
        setState({ repairing: false });
      }
    },

    start(): void {
      end = watchAgentChanges((machineId) => {
        const { agent } = getState();
        if (agent && machineId) {
          setState({ agent: projectAgentWorkspaceRuntimeUnavailable(agent, machineId) });
        }
        loader.reload();
      });
    },
    stop(): void {
      end?.();
      end = undefined;
    },
  };
}
