/*
 * Loads, resets and closes the invitation link of one room and keeps what the page shows of it.
 * `load` and a successful reset both write `invitation`, and `loads` decides whether an answer is
 * still wanted. `run` lets one owner action run at a time.
 */
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import type { RoomInvitation, RoomJoinPolicy, RoomPatch } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { changeFailure } from '@/rooms/settings/changeFailure';
import { attempt, type RoomChangePorts } from '@/rooms/settings/roomPagePorts';

/**
 * No invitation while `loading` is false means that loading failed or that the room is closed.
 */
interface RoomInviteState {
  invitation: RoomInvitation | null;
  loading: boolean;
  running: 'reset' | 'close' | null;
}

interface Ports extends RoomChangePorts<'getInviteLink' | 'resetInviteLink' | 'updateRoom'> {
  onClosed(patch: RoomPatch): void;
}

/** The model of a room's invitation link, for one join policy. A closed room has no link. */
export function createRoomInvite(roomId: string, joinPolicy: RoomJoinPolicy, ports: Ports) {
  const hasLink = joinPolicy !== 'closed';
  const store = createStore<RoomInviteState>()(() => ({
    invitation: null,
    loading: hasLink,
    running: null,
  }));
  const loads = currentOnly(ports.isCurrent);

  async function load(): Promise<void> {
    if (!hasLink) return;
    const isWanted = loads.begin();
    // The old link is removed first, so it isn't shared while its validity is unknown.
    store.setState({ invitation: null, loading: true });
    // A failure becomes null and isn't told, because the page offers a retry in that state.
    const invitation = await ports.getInviteLink(roomId).catch(() => null);
    if (isWanted()) store.setState({ invitation, loading: false });
  }

  async function run(running: 'reset' | 'close', action: () => Promise<unknown>): Promise<void> {
    // A second press, or "close" during a reset, does nothing.
    if (store.getState().running) return;
    store.setState({ running });
    await action();
    store.setState({ running: null });
  }

  return {
    ...readable(store),
    start: load,
    stop: loads.cancel,
    load,

    reset: () =>
      run('reset', () =>
        attempt(
          ports,
          () => ports.resetInviteLink(roomId),
          (invitation) => {
            // A load that is still running could bring the old link and overwrite the new one.
            loads.cancel();
            store.setState({ invitation, loading: false });
          },
          (error) => {
            ports.tell(changeFailure(error));
            // The shown link may have stopped working.
            void load();
          },
        ),
      ),

    // The answer's fields come last and so win over the assumed "closed". The model keeps its own
    // link, and the change of policy reaches it through the parent.
    close: () =>
      run('close', () =>
        attempt(
          ports,
          () => ports.updateRoom(roomId, { joinPolicy: 'closed' }),
          (patch) => ports.onClosed({ joinPolicy: 'closed', ...patch }),
        ),
      ),
  };
}
