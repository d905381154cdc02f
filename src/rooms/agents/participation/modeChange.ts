import { createStore } from 'zustand/vanilla';
import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/failure/errorMessage';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { RoomActivationMode } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { whenever } from '@/model/screen/whenever';
import { publishMembershipNotice } from '@/rooms/agents/membershipNotice';
import {
  commitRoomAgentMode,
  MODE_CONFLICT,
  type ModeCommit,
} from '@/rooms/agents/mode/commitRoomAgentMode';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';
import type { Panel } from './snapshotLoader';

interface ModeChangeState {
  /** The mode that was saved from this panel. Shown until a load returns a changed mode. */
  applied: RoomActivationMode | null;
  pending: RoomActivationMode | null;
  failure: 'agent_mode_conflict' | 'spaces_agent_mode_update_failed' | 'failure_unconfirmed' | null;
}

export interface ModeChangeScreen {
  onBusy(isBusy: boolean): void;
  onUpdated?(): void;
  alert(title: PlainMessageKey, message: PlainMessageKey): void;
}

const loadedMode = ({ member, binding }: RoomAgentSnapshot) =>
  member.ownBinding?.activationMode ?? binding.activationMode;

export const shownMode = (data: RoomAgentSnapshot, { applied }: ModeChangeState) =>
  applied ?? loadedMode(data);

export interface RoomAgentModeChange extends Omit<ModeCommit, 'accountId'> {
  roomId: string;
}

export interface ModePorts {
  /** Rejects with "agent_mode_conflict" if another device has changed the mode first. */
  save(change: RoomAgentModeChange): Promise<unknown>;
  /** Whether a saved mode shows at once. Otherwise it shows after the next load. */
  showsSavedMode: boolean;
}

/** The phone saves the mode at the service. */
export const serviceModes = (ports: RoomAgentPorts): ModePorts => ({
  showsSavedMode: true,
  async save({ roomId, ...change }) {
    const { memberId } = change;
    const wasSaved = await commitRoomAgentMode(
      { ...change, accountId: ports.accountId },
      {
        isSignedIn: ports.isSignedIn,
        read: () => ports.rooms.listMembers(roomId),
        update: (activationMode) =>
          ports.rooms.updateAgentMode(roomId, memberId, { activationMode }),
      },
    );
    if (wasSaved) publishMembershipNotice(roomId, memberId);
  },
});

/** The work mode of the panel's agent. A chosen mode shows only once it is saved. */
export function createModeChange(
  { save, showsSavedMode }: ModePorts,
  { loader, isCurrent, isSignedIn, canManage }: Panel,
  screen: ModeChangeScreen,
) {
  const store = createStore<ModeChangeState>()(() => ({
    applied: null,
    pending: null,
    failure: null,
  }));
  const { getState, setState } = store;
  let chosen: RoomActivationMode | null = null;
  const loaded = () => {
    const { data } = loader.getState();
    return { sessionId: data?.session.id, mode: data && loadedMode(data) };
  };

  /** Resolves to whether the panel has to load again. */
  async function commit(data: RoomAgentSnapshot, desired: RoomActivationMode): Promise<boolean> {
    const { room, member, agent, session } = data;
    try {
      await save({
        roomId: room.id,
        memberId: member.id,
        agentIdentityId: agent.id,
        sessionId: session.id,
        original: shownMode(data, getState()),
        desired,
      });
      if (!isCurrent()) return false;
      const { sessionId, mode } = loaded();
      // The saved mode is not shown if a load has returned another mode meanwhile, because the loaded mode
      // is newer.
      if (showsSavedMode && sessionId === session.id && mode === loadedMode(data)) {
        setState({ applied: desired });
      }
      return true;
    } catch (error) {
      const isConflict = errorMessage(error) === MODE_CONFLICT;
      const failure = isConflict
        ? 'agent_mode_conflict'
        : failureKey(error, 'spaces_agent_mode_update_failed');
      if (!isCurrent()) {
        // The panel has closed, so an alert shows the failure.
        if (isSignedIn()) screen.alert('agent_mode_label', failure);
        return false;
      }
      setState({ failure, ...(isConflict && { applied: null }) });
      return isConflict || !showsSavedMode;
    }
  }

  return {
    ...readable(store),

    async choose(desired: RoomActivationMode): Promise<void> {
      const { data } = loader.getState();
      if (!data || !isCurrent() || !canManage()) return;
      if (desired === shownMode(data, getState())) return;
      chosen = desired;
      setState({ pending: desired, failure: null });
      screen.onBusy(true);
      if (await commit(data, desired)) {
        await loader.refresh();
        if (isCurrent()) screen.onUpdated?.();
      }
      setState({ pending: null });
      screen.onBusy(false);
    },

    /**
     * Removes `applied` and `failure` when a load has returned newer data. The returned function ends this.
     */
    follow: () =>
      whenever(
        [loader],
        () => [loaded().sessionId],
        () => {
          setState({ failure: null });
          return whenever(
            [loader],
            () => [loaded().mode],
            // An error disappears if the chosen mode was saved after all, only later.
            () => setState({ applied: null, ...(loaded().mode === chosen && { failure: null }) }),
          );
        },
      ),
  };
}
