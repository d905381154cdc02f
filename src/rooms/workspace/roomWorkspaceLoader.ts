import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { keepingHeld, type ReadList } from '@/model/read/answers';
import type { Room, RoomMember } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { orHeld } from '@/model/value/deepEqual';
import { tellsOfRoom } from '@/rooms/tellsOfRoom';
import { RetryTimer } from '@/sync/engine/retryTimer';

export interface RoomWorkspaceData {
  room: Room | null;
  members: RoomMember[];
  membersLoaded: boolean;
  /** The service has answered, or failed to: there is nothing better to wait for. */
  hasAsked: boolean;
  loadState: 'loading' | 'ready' | 'unavailable' | 'failed';
}

interface RoomParts {
  room: Room;
  /** Absent while they are still read. */
  members?: ReadList<RoomMember>;
}

/** Where a workspace's room and its members are read. */
interface RoomWorkspaceReader {
  roomId: string;
  isSignedIn(): boolean;
  /** What shows before anything is read. */
  known: RoomParts | null;
  /** Shows each part as soon as it is there; `isNewest` says that it is the service's word. */
  read(
    show: (parts: RoomParts, isNewest: boolean) => void,
    isWanted: () => boolean,
    held: RoomWorkspaceData,
  ): Promise<void>;
  /** Whether the room is out of the person's reach; any other failure says nothing of it. */
  isLost(failure: unknown): boolean;
  /** What is held of a lost room goes. */
  forget?(failure: unknown): Promise<void>;
  /** What tells of a change besides the room's events. */
  watch?(reload: () => void, getShown: () => RoomWorkspaceData): () => void;
  /** A retry takes the place of the failure at once, and not only when it has ended. */
  showsRetry: boolean;
}

/**
 * A room and its members. Each load leaves what is shown until it knows better, and the newest one
 * counts. After a failure it is asked again, unless the person may no longer see the room.
 */
export function createRoomWorkspaceLoader(reader: RoomWorkspaceReader) {
  const { roomId, known, isSignedIn } = reader;
  const shown = createStore<RoomWorkspaceData>(() => ({
    room: known?.room ?? null,
    members: known?.members ?? [],
    membersLoaded: !!known?.members,
    hasAsked: false,
    loadState: known ? 'ready' : 'loading',
  }));
  const loads = currentOnly();
  const retry = new RetryTimer(() => void load());
  let end = () => {};

  const show = ({ room, members }: RoomParts, isNewest: boolean) =>
    shown.setState((held) => ({
      room: orHeld(held.room, room),
      members: members ? orHeld(held.members, keepingHeld(members, held.members)) : held.members,
      membersLoaded: held.membersLoaded || !!members,
      hasAsked: held.hasAsked || isNewest,
      loadState: 'ready',
    }));

  async function takeFailure(failure: unknown): Promise<void> {
    if (reader.isLost(failure)) {
      const nothing = { room: null, members: [], membersLoaded: false };
      shown.setState({ ...nothing, hasAsked: true, loadState: 'unavailable' });
      // A service that does not find the room for a moment may find it later.
      if (isRefusal(failure, 'NOT_FOUND')) retry.schedule();
      await reader.forget?.(failure);
      return;
    }
    shown.setState(({ loadState }) => ({
      hasAsked: true,
      loadState: loadState === 'loading' ? 'failed' : loadState,
    }));
    retry.schedule();
  }

  /** Never fails. */
  async function load(): Promise<void> {
    if (!isSignedIn()) return;
    const isNewest = loads.begin();
    const isWanted = () => isNewest() && isSignedIn();
    try {
      await reader.read(
        (...parts) => {
          if (isWanted()) show(...parts);
        },
        isWanted,
        shown.getState(),
      );
      if (isWanted()) retry.reset();
    } catch (failure) {
      if (isWanted()) await takeFailure(failure);
    }
  }

  return {
    ...readable(shown),

    retry(): Promise<void> {
      if (reader.showsRetry && !shown.getState().room) shown.setState({ loadState: 'loading' });
      return load();
    },

    /** Also beneath another screen: that is where an agent is restarted, and its old chat deleted. */
    start(): void {
      const reload = () => void load();
      end = endAll(
        loads.cancel,
        () => retry.reset(),
        subscribeRoomEvents((news) => tellsOfRoom(news, roomId) && reload()),
        reader.watch?.(reload, shown.getState) ?? (() => {}),
      );
    },
    stop: () => end(),

    focus: (): void => void load(),
  };
}

export type RoomWorkspaceLoader = ReturnType<typeof createRoomWorkspaceLoader>;
