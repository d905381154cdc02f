import { subscribeAgentRefresh } from '@/model/agent/agentEvents';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { endAll } from '@/model/screen/whenever';
import type { ModeChangeScreen } from '@/rooms/agents/participation/modeChange';
import { createParticipationPanel } from '@/rooms/agents/participation/participation';
import { stopRunningTask } from '@/rooms/agents/participation/runningTask';
import type { SnapshotSource } from '@/rooms/agents/participation/snapshotLoader';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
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

/** The host tells of the room and of agents when it has stored a change. */
const hostSnapshots = ({ roomId, agentIdentityId }: Target): SnapshotSource => ({
  isSignedIn: whileSameAccount(),
  read: () => readDesktopRoomAgent({ roomId, agentIdentityId }),
  isOutlived: () => false,
  watch: (changed) =>
    endAll(
      subscribeAgentRefresh(changed),
      subscribeRoomEvents((told) => {
        const isRevision = told.event === 'room.replica.updated';
        if (isRevision && (told.roomId ?? roomId) === roomId) changed();
      }),
    ),
});

/** One's own agent in a room as the desktop's host serves it. */
export const createDesktopParticipation = (
  target: Target,
  screen: ModeChangeScreen & Pick<RoomAgentActionPorts, 'onRestarted' | 'onRemoved'>,
) =>
  createParticipationPanel(
    {
      accountId: target.accountId,
      snapshots: hostSnapshots(target),
      modes: { save: setDesktopRoomAgentMode, showsAccepted: false },
      createActions: (panel) =>
        createRoomAgentActions(panel, {
          ...screen,
          restart: restartDesktopRoomAgent,
          remove: removeDesktopRoomAgent,
          stop: (session) => stopRunningTask(session, accountRuntime),
        }),
    },
    screen,
  );

export type DesktopParticipation = ReturnType<typeof createDesktopParticipation>;
