import { subscribeAgentRefresh } from '@/model/agent/agentEvents';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { endAll } from '@/model/screen/whenever';
import { stopAgentRun } from '@/rooms/agents/participation/agentRun';
import type { ModeChangeScreen } from '@/rooms/agents/participation/modeChange';
import { createParticipationPanel } from '@/rooms/agents/participation/participation';
import type { SnapshotSource } from '@/rooms/agents/participation/snapshotLoader';
import { changeAndEndWork, workEndedBy } from '@/rooms/agents/workInRoom';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { tell } from '@/ui/status/tell';
import {
  readDesktopRoomAgent,
  removeDesktopRoomAgent,
  restartDesktopRoomAgent,
  setDesktopRoomAgentMode,
} from './desktopRoomAgentPort';
import { createRoomAgentActions, type RoomAgentActionPorts } from './roomAgentActions';

interface Target {
  accountId: string;
  roomId: string;
  agentIdentityId: string;
}

/** Reads the agent from the host, and again when the host reports a change of the room or of agents. */
const hostSnapshots = ({ roomId, agentIdentityId }: Target): SnapshotSource => ({
  isSignedIn: whileSameAccount(),
  read: () => readDesktopRoomAgent({ roomId, agentIdentityId }),
  keepsData: () => false,
  watch: (changed) =>
    endAll(
      subscribeAgentRefresh(changed),
      subscribeRoomEvents((event) => {
        const isRevision = event.event === 'room.replica.updated';
        if (isRevision && (event.roomId ?? roomId) === roomId) changed();
      }),
    ),
});

const ACTION_TITLES = {
  stop: 'agent_task_stop_title',
  restart: 'session_restart',
  remove: 'agent_participation_leave_short',
} as const;

/** The model of the person's own agent in a room. It reads and changes the agent through the host. */
export const createDesktopParticipation = (
  target: Target,
  screen: Omit<ModeChangeScreen, 'alert'> & Pick<RoomAgentActionPorts, 'onRestarted' | 'onRemoved'>,
) => {
  const snapshots = hostSnapshots(target);
  return createParticipationPanel(
    {
      accountId: target.accountId,
      runtime: accountRuntime,
      snapshots,
      modes: { save: setDesktopRoomAgentMode, showsSavedMode: false },
      createActions: (panel) =>
        createRoomAgentActions(panel, {
          ...screen,
          restart: restartDesktopRoomAgent,
          remove: (target, agent) =>
            changeAndEndWork([agent], () => removeDesktopRoomAgent(target)),
          workEndedBy,
          tellFailure(action, failure) {
            if (snapshots.isSignedIn()) tell(failure, ACTION_TITLES[action]);
          },
          stop: (session, runId) => stopAgentRun(session, runId, accountRuntime),
        }),
    },
    { ...screen, alert: (title, message) => tell(message, title) },
  );
};

export type DesktopParticipation = ReturnType<typeof createDesktopParticipation>;
