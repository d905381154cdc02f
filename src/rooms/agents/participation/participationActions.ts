import { createStore } from 'zustand/vanilla';
import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import { publishMembersChange } from '@/rooms/agents/membershipNotice';
import { removeRoomAgent } from '@/rooms/agents/removeRoomAgent';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { changeAndEndWork, workEndedBy } from '@/rooms/agents/workInRoom';
import { changeFailure } from '@/rooms/settings/changeFailure';
import { reachableDaemon } from '@/sync/account/askWhetherBusy';
import { ensureMachinesLoaded } from '@/sync/account/reloadMachines';
import { type AskedAgent, type ParticipationAction, stopFailure } from './actionTexts';
import { isAgentRunning, shownRunId, stopAgentRun } from './agentRun';
import { restartRoomAgentSession } from './restartRoomAgentSession';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';
import type { Panel } from './snapshotLoader';

interface ActionsState {
  busy: ParticipationAction | null;
  /** Whether the agent was removed from the room. The screen then closes. */
  isRemoved: boolean;
}

export interface ActionsScreen {
  confirm(action: ParticipationAction, asked: AskedAgent): Promise<boolean>;
  alert(title: PlainMessageKey, message: PlainMessageKey): void;
  onRestarted?(previousSessionId: string, session: Session): void;
}

/**
 * Stops, restarts and removes the agent. Each action first asks for confirmation, and only one runs
 * at a time.
 */
export function createParticipationActions(
  ports: RoomAgentPorts,
  { loader, isCurrent, canManage }: Panel,
  screen: ActionsScreen,
) {
  const store = createStore<ActionsState>()(() => ({ busy: null, isRemoved: false }));
  const { setState } = store;
  let isAsking = false;

  // The person is told even if the panel has closed: no other screen shows the failure.
  function alert(title: PlainMessageKey, message: PlainMessageKey): void {
    if (ports.isSignedIn()) screen.alert(title, message);
  }

  async function stop({ session }: RoomAgentSnapshot, runId: string | undefined): Promise<void> {
    setState({ busy: 'stop' });
    try {
      await stopAgentRun(session, runId, ports.runtime);
    } catch (error) {
      alert('agent_task_stop_title', stopFailure(error));
    }
  }

  async function restart({ room, member, agent, binding, session }: RoomAgentSnapshot) {
    setState({ busy: 'restart' });
    if (await isAgentRunning(session, ports.runtime))
      return alert('session_restart', 'session_restart_running');
    if (!ports.isSignedIn()) return;
    if (!reachableDaemon(session)) return alert('session_restart', 'session_restart_offline');
    try {
      const target = {
        roomId: room.id,
        bindingId: binding.id,
        agentIdentityId: agent.id,
        previousKivoSessionId: session.id,
      };
      const next = await restartRoomAgentSession(ports, target, { agentName: agent.displayName });
      if (isCurrent()) screen.onRestarted?.(session.id, next);
      // Done even if this screen has closed: other screens of the room still show the old session.
      if (ports.isSignedIn()) publishMembersChange(room.id, member.id);
    } catch (error) {
      if (errorMessage(error) === UNKNOWN_RESULT)
        alert('session_restart', 'session_restart_unknown');
      else alert('session_restart_failed', 'session_restart_failed_message');
    }
  }

  async function remove({ room, member, agent, session }: RoomAgentSnapshot): Promise<void> {
    setState({ busy: 'remove' });
    try {
      const removal = {
        roomId: room.id,
        membershipId: member.id,
        agentId: agent.id,
        sessionId: session.id,
      };
      await changeAndEndWork([member], () => removeRoomAgent(ports, removal));
      if (isCurrent()) setState({ isRemoved: true });
    } catch (error) {
      alert('error', changeFailure(error));
    }
  }

  return {
    ...readable(store),

    async request(action: ParticipationAction): Promise<void> {
      const before = loader.getState().data;
      if (!before || !canManage() || isAsking) return;
      isAsking = true;
      const runId = shownRunId(before.session);
      const openWork = await workEndedBy(action, before.member);
      const isConfirmed = await screen.confirm(action, { ...before, openWork });
      // Right after the app's start, the machines are not known yet. Without this wait, each would count as
      // offline.
      if (isConfirmed) await ensureMachinesLoaded();
      isAsking = false;
      const { data } = loader.getState();
      const isUnchanged =
        data?.member.id === before.member.id && data.session.id === before.session.id;
      // The panel may have closed while the question was open. The answer counts all the same.
      if (!isConfirmed || !isUnchanged || !ports.isSignedIn() || !canManage()) return;
      await { stop, restart, remove }[action](data, runId);
      // Load again, even after a failure: another device may have changed the agent first.
      if (isCurrent() && !store.getState().isRemoved) await loader.refresh();
      setState({ busy: null });
    },
  };
}
