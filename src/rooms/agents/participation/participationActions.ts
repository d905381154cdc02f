import { createStore } from 'zustand/vanilla';
import { stopRoomAgentTask } from '@/agents/participation/stopRoomAgentTask';
import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/errorMessage';
import { readable } from '@/model/screenModel';
import { getSessionLiveActivity, type Session } from '@/model/session';
import { useChatStore } from '@/model/stores/chatStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { heldMachine } from '@/rooms/agents/managedBinding';
import { publishMembersChange } from '@/rooms/agents/membershipNotice';
import { removeRoomAgent } from '@/rooms/agents/removeRoomAgent';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { restartRoomAgentSession } from './restartRoomAgentSession';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';
import type { Panel } from './snapshotLoader';

export type ParticipationAction = 'stop' | 'restart' | 'remove';

export interface ActionsState {
  busy: ParticipationAction | null;
  /** The agent has left the room: the screen leaves too. */
  isRemoved: boolean;
}

export interface ActionsScreen {
  confirm(action: ParticipationAction, agentName: string): Promise<boolean>;
  alert(title: PlainMessageKey, message: PlainMessageKey): void;
  onRestarted?(previousSessionId: string, session: Session): void;
}

const STOP_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/** Runs begin and end without a reload of the panel, so the store knows better than the snapshot. */
export const liveSession = (loaded: Session, { sessions } = useSessionsStore.getState()): Session =>
  sessions.find(({ id }) => id === loaded.id) ?? loaded;

function reachableDaemon({ machineId }: Session) {
  const machine = heldMachine(machineId);
  return machine?.online ? machine.daemonInstallationId : null;
}

function isRunning(session: Session): boolean {
  const chat = useChatStore.getState();
  const runsInChat = chat.sessionId === session.id && chat.runPhase !== 'idle';
  return runsInChat || !!getSessionLiveActivity(liveSession(session));
}

/** Stop, restart and removal: each after a question, and one at a time. */
export function createParticipationActions(
  ports: RoomAgentPorts,
  { loader, isCurrent, canManage }: Panel,
  screen: ActionsScreen,
) {
  const store = createStore<ActionsState>()(() => ({ busy: null, isRemoved: false }));
  const { setState } = store;
  let isAsking = false;

  function alert(title: PlainMessageKey, message: PlainMessageKey): void {
    if (isCurrent()) screen.alert(title, message);
  }

  async function stop(snapshot: RoomAgentSnapshot): Promise<void> {
    const session = liveSession(snapshot.session);
    const daemonId = reachableDaemon(session);
    if (!daemonId) return alert('agent_task_stop_title', 'session_restart_offline');
    setState({ busy: 'stop' });
    try {
      await stopRoomAgentTask(session, daemonId, (...request) =>
        ports.runtime.requestMachine(...request, STOP_TIMEOUTS),
      );
    } catch (error) {
      const hasEnded = errorMessage(error) === 'room_agent_no_active_task';
      return alert(
        'agent_task_stop_title',
        hasEnded ? 'agent_task_stop_not_running' : 'agent_task_stop_failed',
      );
    }
    if (isCurrent()) await loader.refresh();
  }

  async function restart({ room, member, agent, binding, session }: RoomAgentSnapshot) {
    if (isRunning(session)) return alert('session_restart', 'session_restart_running');
    if (!reachableDaemon(session)) return alert('session_restart', 'session_restart_offline');
    setState({ busy: 'restart' });
    const next = await restartRoomAgentSession(ports, {
      roomId: room.id,
      bindingId: binding.id,
      agentIdentityId: agent.id,
      previousKivoSessionId: session.id,
    }).catch(() => null);
    if (!next) return alert('session_restart_failed', 'session_restart_failed_message');
    if (isCurrent()) screen.onRestarted?.(session.id, next);
    // The room's other screens hold the old session, whether or not this one is still there.
    if (ports.isSignedIn()) publishMembersChange(room.id, member.id);
    if (isCurrent()) await loader.refresh();
  }

  async function remove({ room, member, agent, session }: RoomAgentSnapshot): Promise<void> {
    setState({ busy: 'remove' });
    try {
      await removeRoomAgent(ports, {
        roomId: room.id,
        membershipId: member.id,
        agentId: agent.id,
        sessionId: session.id,
      });
      if (isCurrent()) setState({ isRemoved: true });
    } catch {
      alert('error', 'spaces_manage_action_failed');
    }
  }

  return {
    ...readable(store),

    async request(action: ParticipationAction): Promise<void> {
      const asked = loader.getState().data;
      if (!asked || !canManage() || isAsking) return;
      isAsking = true;
      const isConfirmed = await screen.confirm(action, asked.agent.displayName);
      isAsking = false;
      const { data } = loader.getState();
      const isAsAsked = data?.member.id === asked.member.id && data.session.id === asked.session.id;
      if (!isConfirmed || !isAsAsked || !isCurrent() || !canManage()) return;
      await { stop, restart, remove }[action](data);
      setState({ busy: null });
    },
  };
}
