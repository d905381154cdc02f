import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { createModeChange, type ModeChangeScreen, serviceModes } from './modeChange';
import { type ActionsScreen, createParticipationActions } from './participationActions';
import { mayManageRoomAgent } from './roomAgentSnapshot';
import { createSnapshotLoader, serviceSnapshots } from './snapshotLoader';

/** One's own agent in one room: what is loaded of it, its work mode, and the actions on it. */
export function createParticipation(
  ports: RoomAgentPorts,
  { roomId, agentIdentityId }: { roomId: string; agentIdentityId: string },
  screen: ModeChangeScreen & ActionsScreen,
) {
  const loader = createSnapshotLoader(serviceSnapshots(ports, roomId, agentIdentityId));
  let end: (() => void) | undefined;

  /** A change of mode and an action never run side by side. */
  function canManage(): boolean {
    const { data, failed } = loader.getState();
    const isBusy = mode.getState().pending || actions.getState().busy;
    return !isBusy && mayManageRoomAgent(data, failed, ports.accountId);
  }

  const panel = { loader, canManage, isCurrent: () => !!end && ports.isSignedIn() };
  const mode = createModeChange(serviceModes(ports), panel, screen);
  const actions = createParticipationActions(ports, panel, screen);

  return {
    ...loader,
    mode,
    actions,

    start(): void {
      end = mode.follow();
    },
    stop(): void {
      end?.();
      end = undefined;
      screen.onModeBusy(false);
    },
  };
}

export type Participation = ReturnType<typeof createParticipation>;
