import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { type ReadList, withKnownRecords } from '@/model/read/answers';
import type { Room, RoomMember } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { keptIfEqual } from '@/model/value/deepEqual';
import { concernsRoom } from '@/rooms/concernsRoom';
import { RetryTimer } from '@/sync/engine/retryTimer';

export interface RoomWorkspaceData {
  room: Room | null;
  members: RoomMember[];
  membersLoaded: boolean;
  /**
   * Whether the first request to the service has ended, with or without success. Before that, the
   * data may be an old stored copy.
   */
  hasAsked: boolean;
  loadState: 'loading' | 'ready' | 'unavailable' | 'failed';
}

interface RoomParts {
  room: Room;
  /** Undefined while the members are still loading. */
  members?: ReadList<RoomMember>;
}

/** How a surface loads a workspace's room and members. */
interface RoomWorkspaceReader {
  roomId: string;
  isSignedIn(): boolean;
  /** What the app already knows about the room. Shown until something newer is loaded. */
  known: RoomParts | null;
  /** Whether the room counts as unavailable until the service shows it. */
  isHidden?: boolean;
  /**
   * Calls `show` for each part once it is loaded. `isNewest`: whether the part comes from the
   * service. `isWanted`: whether the result is still needed. `held`: the data that is shown
   * already.
   */
  read(
    show: (parts: RoomParts, isNewest: boolean) => void,
    isWanted: () => boolean,
    held: RoomWorkspaceData,
  ): Promise<void>;
  /** Whether the failure means that the person can't see the room. */
  isLost(failure: unknown): boolean;
  /** Deletes the stored data of a room that the person can't see. */
  forget?(failure: unknown): Promise<void>;
  /** Calls `reload` when the room has changed without a room event. */
  watch?(reload: () => void, getShown: () => RoomWorkspaceData): () => void;
  /**
   * Whether a loading state is shown during a retry. If not, the error stays until the retry has
   * ended.
   */
  showsRetry: boolean;
}

/**
 * Loads a room and its members. The shown data stays until newer data is loaded. If several loads
 * run, only the result of the last one is used. A failed load is repeated.
 */
export function createRoomWorkspaceLoader(reader: RoomWorkspaceReader) {
  const { roomId, known, isHidden, isSignedIn } = reader;
  const shown = createStore<RoomWorkspaceData>(() => ({
    room: known?.room ?? null,
    members: known?.members ?? [],
    membersLoaded: !!known?.members,
    hasAsked: false,
    loadState: known ? 'ready' : isHidden ? 'unavailable' : 'loading',
  }));
  const loads = currentOnly();
  const retry = new RetryTimer(() => void load());
  let end = () => {};

  const show = ({ room, members }: RoomParts, isNewest: boolean) =>
    shown.setState((held) => ({
      room: keptIfEqual(held.room, room),
      members: members
        ? keptIfEqual(held.members, withKnownRecords(members, held.members))
        : held.members,
      membersLoaded: held.membersLoaded || !!members,
      hasAsked: held.hasAsked || isNewest,
      loadState: 'ready',
    }));

  async function handleFailure(failure: unknown): Promise<void> {
    if (reader.isLost(failure)) {
      const nothing = { room: null, members: [], membersLoaded: false };
      shown.setState({ ...nothing, hasAsked: true, loadState: 'unavailable' });
      // The refusal may be temporary, so the room is asked for again.
      retry.schedule();
      await reader.forget?.(failure);
      return;
    }
    shown.setState(({ loadState }) => ({
      hasAsked: true,
      loadState: loadState === 'loading' ? 'failed' : loadState,
    }));
    retry.schedule();
  }

  /** Never rejects. */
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
      if (isWanted()) await handleFailure(failure);
    }
  }

  return {
    ...readable(shown),

    retry(): Promise<void> {
      if (reader.showsRetry && !shown.getState().room) shown.setState({ loadState: 'loading' });
      return load();
    },

    /**
     * Follows the room's changes, even while another screen covers the workspace. An agent may be
     * restarted on that screen. Its page here must then change to the new session, because the old
     * one is deleted.
     */
    start(): void {
      const reload = () => void load();
      end = endAll(
        loads.cancel,
        () => retry.reset(),
        subscribeRoomEvents((news) => concernsRoom(news, roomId) && reload()),
        reader.watch?.(reload, shown.getState) ?? (() => {}),
      );
    },
    stop: () => end(),

    focus: (): void => void load(),
  };
}

export type RoomWorkspaceLoader = ReturnType<typeof createRoomWorkspaceLoader>;
