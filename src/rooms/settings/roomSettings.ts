import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { withKnownRecords } from '@/model/read/answers';
import type { Room, RoomMember, RoomPatch } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { keptIfEqual } from '@/model/value/deepEqual';
import { concernsRoom } from '@/rooms/concernsRoom';
import { withoutMember } from '@/rooms/members/memberRemoval';
import type { RoomContext } from '@/rooms/storedRoom';
import { isRoomUnavailable } from '@/sync/account/clients/roomAccountClient';
import type { RoomPagePorts } from './roomPagePorts';

interface RoomSettingsState {
  room: Room | null;
  members: readonly RoomMember[];
  /**
   * "failed": the room could not be loaded, so `room` is the stored copy or null. "unavailable":
   * the person may no longer see the room, but what was loaded before stays visible.
   */
  failure: 'unavailable' | 'failed' | null;
}

interface Ports extends RoomPagePorts<'getRoom' | 'listMembers'> {
  readStored(): Promise<RoomContext | null>;
  store(fetched: RoomContext): Promise<void>;
}

/** The room and members for the settings pages: first the stored copy, then the service's. */
export function createRoomSettings(roomId: string, ports: Ports) {
  const store = createStore<RoomSettingsState>()(() => ({
    room: null,
    members: [],
    failure: null,
  }));
  const { getState, setState } = store;
  const loads = currentOnly(ports.isCurrent);
  let isFetched = false;
  let storedRead: Promise<unknown> | undefined;

  async function showStored(): Promise<void> {
    const reading = ports.readStored().catch(() => null);
    storedRead = reading;
    const stored = await reading;
    const { room, failure } = getState();
    // Without the members, the person's permissions are unknown. A stored copy without members is
    // therefore not shown.
    if (!stored?.members.length || room || failure === 'unavailable' || !ports.isCurrent()) return;
    setState({ room: stored.room, members: stored.members });
  }

  async function load(): Promise<void> {
    if (!ports.isCurrent()) return;
    const isWanted = loads.begin();
    // After a first successful load, keep the failure until the next answer. A room that became
    // unavailable must not open again meanwhile.
    if (!isFetched) setState({ failure: null });
    try {
      const [answer, listed] = await Promise.all([
        ports.getRoom(roomId),
        ports.listMembers(roomId),
      ]);
      if (!isWanted()) return;
      isFetched = true;
      const held = getState();
      setState({
        room: keptIfEqual(held.room, answer.room),
        members: keptIfEqual(held.members, withKnownRecords(listed, held.members)),
        failure: null,
      });
      await ports.store({ ...answer, members: listed }).catch(() => {});
    } catch (error) {
      // The stored copy may still be loading. Wait for it, so that the page doesn't show the
      // failure alone.
      await storedRead;
      if (!isWanted()) return;
      if (isRoomUnavailable(error)) {
        setState({ failure: 'unavailable', ...(!isFetched && { room: null, members: [] }) });
      } else if (!isFetched) setState({ failure: 'failed' });
    }
  }

  /**
   * Shows a change. A load that is already running would undo the change, so a new load replaces
   * that load.
   */
  function change(changed: Partial<RoomSettingsState>): void {
    setState(changed);
    void load();
  }

  return {
    ...readable(store),
    start: showStored,
    stop: loads.cancel,
    load,
    focus(): () => void {
      void load();
      return subscribeRoomEvents((news) => {
        if (concernsRoom(news, roomId)) void load();
      });
    },

    changeRoom(patch: RoomPatch): void {
      const { room } = getState();
      if (room) change({ room: { ...room, ...patch } });
    },
    replaceMembers: (members: readonly RoomMember[]) => change({ members }),
    dropMember: (id: string) => change({ members: withoutMember(getState().members, id) }),
  };
}

export type RoomSettings = ReturnType<typeof createRoomSettings>;
