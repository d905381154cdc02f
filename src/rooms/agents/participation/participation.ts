import { endAll, whenever } from '@/model/screen/whenever';
import { useMachinesStore } from '@/model/stores/machinesStore';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import type { AccountRuntime } from '@/sync/account/accountRuntime';
import { askWhetherBusy, reachableDaemon } from '@/sync/account/askWhetherBusy';
import {
  createModeChange,
  type ModeChangeScreen,
  type ModePorts,
  serviceModes,
} from './modeChange';
import { type ActionsScreen, createParticipationActions } from './participationActions';
import { mayManageRoomAgent } from './roomAgentSnapshot';
import {
  createSnapshotLoader,
  type Panel,
  type SnapshotSource,
  serviceSnapshots,
} from './snapshotLoader';

interface PanelParts<Actions> {
  accountId: string;
  runtime: Pick<AccountRuntime, 'requestMachine'>;
  snapshots: SnapshotSource;
  modes: ModePorts;
  createActions(panel: Panel): Actions;
}

/** The panel of the user's own agent in one room: the loaded data, the work mode, and the actions. */
export function createParticipationPanel<Actions extends { getState(): { busy: unknown } }>(
  { accountId, runtime, snapshots, modes, createActions }: PanelParts<Actions>,
  screen: ModeChangeScreen,
) {
  const loader = createSnapshotLoader(snapshots);
  let end: (() => void) | undefined;

  /**
   * Whether the user can change the agent now. Only one change of mode or action runs at a time.
   */
  function canManage(): boolean {
    const { data, failed } = loader.getState();
    const isBusy = mode.getState().pending || actions.getState().busy;
    return !isBusy && mayManageRoomAgent(data, failed, accountId);
  }

  const readAgent = () => {
    const session = loader.getState().data?.session;
    return [session?.id, session && reachableDaemon(session)] as const;
  };

  const { isSignedIn } = snapshots;
  const panel: Panel = { loader, canManage, isSignedIn, isCurrent: () => !!end && isSignedIn() };
  const mode = createModeChange(modes, panel, screen);
  const actions = createActions(panel);

  return {
    ...loader,
    mode,
    actions,

    start(): void {
      end = endAll(
        mode.follow(),
        // Asked as soon as the machine can answer, so that a run that was silent for long can be stopped too.
        whenever([loader, useMachinesStore], readAgent, ([sessionId, daemonId]) => {
          const { data } = loader.getState();
          if (sessionId && daemonId && data) void askWhetherBusy(data.session, runtime);
        }),
      );
    },
    stop(): void {
      end?.();
      end = undefined;
      screen.onBusy(false);
    },
  };
}

export const createParticipation = (
  ports: RoomAgentPorts,
  { roomId, agentIdentityId }: { roomId: string; agentIdentityId: string },
  screen: ModeChangeScreen & ActionsScreen,
) =>
  createParticipationPanel(
    {
      accountId: ports.accountId,
      runtime: ports.runtime,
      snapshots: serviceSnapshots(ports, roomId, agentIdentityId),
      modes: serviceModes(ports),
      createActions: (panel) => createParticipationActions(ports, panel, screen),
    },
    screen,
  );

export type Participation = ReturnType<typeof createParticipation>;
