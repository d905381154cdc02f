import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { keepingHeld } from '@/model/read/answers';
import type { Room, RoomMember } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { orHeld } from '@/model/value/deepEqual';
import { followListedRoom, type ListedRoom } from '@/rooms/listedRoom';
import {
  dropForbiddenRoom,
  localRoomDetail,
  type RoomContext,
  readStoredRoom,
  type StoredRoomStore,
  storeFetchedRoom,
} from '@/rooms/storedRoom';
import { tellsOfRoom } from '@/rooms/tellsOfRoom';
import {
  isRoomAccountForbidden,
  isRoomAccountNotFound,
  type roomAccountClient,
} from '@/sync/account/clients/roomAccountClient';
import { RetryTimer } from '@/sync/engine/retryTimer';

export interface RoomWorkspacePorts {
  accountId: string;
  roomId: string;
  client: Pick<typeof roomAccountClient, 'getRoom' | 'listMembers'>;
  /** Refuses every call once the account has left. */
  store: StoredRoomStore;
  listed: ListedRoom;
}

export interface RoomWorkspaceData {
  room: Room | null;
  members: RoomMember[];
  membersLoaded: boolean;
  /** The service has answered, or failed to: there is nothing better to wait for. */
  hasAsked: boolean;
  loadState: 'loading' | 'ready' | 'unavailable' | 'failed';
}

/** A room and its members: from the list, then the store, then the service. The newest load counts. */
export function createRoomWorkspaceData(ports: RoomWorkspacePorts) {
  const { accountId, roomId, client, store, listed } = ports;
  const summary = listed.get();
  const shown = createStore<RoomWorkspaceData>(() => ({
    room: summary ? localRoomDetail(summary) : null,
    members: [],
    membersLoaded: false,
    hasAsked: false,
    loadState: summary ? 'ready' : 'loading',
  }));
  const loads = currentOnly();
  const retry = new RetryTimer(() => void load());
  let hasFetched = false;
  let end = () => {};

  function show({ room, members }: RoomContext, hasAsked: boolean): void {
    const held = shown.getState();
    shown.setState({
      room: orHeld(held.room, room),
      members: orHeld(held.members, keepingHeld(members, held.members)),
      membersLoaded: true,
      hasAsked,
      loadState: 'ready',
    });
  }

  async function takeFailure(error: unknown): Promise<void> {
    const isForbidden = isRoomAccountForbidden(error);
    if (isForbidden || isRoomAccountNotFound(error)) {
      const nothing = { room: null, members: [], membersLoaded: false };
      shown.setState({ ...nothing, hasAsked: true, loadState: 'unavailable' });
      if (isForbidden) await dropForbiddenRoom(store, accountId, roomId);
      return;
    }
    const { loadState } = shown.getState();
    shown.setState({ hasAsked: true, loadState: loadState === 'loading' ? 'failed' : loadState });
    retry.schedule();
  }

  /** Keeps what is shown until it knows better. Never fails. */
  async function load(): Promise<void> {
    const isCurrent = loads.begin();
    const { membersLoaded, hasAsked } = shown.getState();
    if (!membersLoaded && !hasAsked) {
      const stored = await readStoredRoom(store, accountId, roomId).catch(() => null);
      if (!isCurrent()) return;
      if (stored) show(stored, false);
    }
    try {
      const [answer, members] = await Promise.all([
        client.getRoom(roomId),
        client.listMembers(roomId),
      ]);
      if (!isCurrent()) return;
      retry.reset();
      const fetched = { ...answer, members };
      show(fetched, true);
      const onlyIfStored = hasFetched;
      hasFetched = true;
      await storeFetchedRoom(store, accountId, fetched, { onlyIfStored }).catch(() => {});
    } catch (error) {
      if (isCurrent()) await takeFailure(error);
    }
  }

  return {
    ...readable(shown),

    retry(): Promise<void> {
      if (!shown.getState().room) shown.setState({ loadState: 'loading' });
      return load();
    },

    /** Also beneath another screen: that is where an agent is restarted, and its old chat deleted. */
    start(): void {
      end = endAll(
        loads.cancel,
        () => retry.reset(),
        subscribeRoomEvents((news) => tellsOfRoom(news, roomId) && void load()),
        followListedRoom(listed, shown.getState, (isOutdated) => isOutdated && void load()),
      );
    },
    stop: () => end(),

    focus: (): undefined => void load(),
  };
}
