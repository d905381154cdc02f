import { createStore } from 'zustand/vanilla';
import { type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { RoomJoinRequest, RoomListItem, RoomSummary } from '@/model/room/room';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import {
  getRoomListSnapshot,
  listCreatedRoom,
  subscribeRoomListSnapshots,
} from '@/model/stores/roomListSnapshot';
import { keptIfEqual } from '@/model/value/deepEqual';
import { followRoomReadMarks } from '@/sync/replica/rooms/followRoomReadMarks';
import { deleteRoomRecord, setRoomPinned } from './roomListChanges';

interface Listed {
  /** Until this is "answered", an empty list means that nothing is known yet. */
  answer: ListAnswer;
  roomIds: readonly string[];
  rooms: ReadonlyMap<string, RoomSummary>;
  pendingRequests: readonly RoomJoinRequest[];
}

interface RoomListState extends Listed {
  /** Whether the dialog that creates a room is open. */
  creating: boolean;
}

interface RoomListPorts {
  openRoom(roomId: string): void;
  tell(failure: 'spaces_pin_failed' | 'spaces_delete_failed' | 'failure_unconfirmed'): void;
}

export type RoomList = ReturnType<typeof createRoomList>;

/**
 * Reads the snapshot, in which every room is a new object after each change. Unchanged rooms keep
 * their former object here, so that their rows are not redrawn.
 */
function readListed(accountId: string, held?: Listed): Listed {
  const snapshot = getRoomListSnapshot(accountId);
  const { rooms = [], pendingRequests = [] } = snapshot ?? {};
  const roomIds = rooms.map(({ id }) => id);
  return {
    answer: listAnswers.getState().rooms,
    roomIds: keptIfEqual(held?.roomIds ?? roomIds, roomIds),
    rooms: new Map(
      rooms.map((room) => [room.id, keptIfEqual(held?.rooms.get(room.id) ?? room, room)]),
    ),
    pendingRequests: keptIfEqual(held?.pendingRequests ?? pendingRequests, pendingRequests),
  };
}

/** The list of one account's rooms. It shows a snapshot, which the replica loads and updates. */
export function createRoomList(accountId: string, { openRoom, tell }: RoomListPorts) {
  const store = createStore<RoomListState>()(() => ({ ...readListed(accountId), creating: false }));
  const refresh = () => store.setState((held) => readListed(accountId, held));
  let unsubscribe = () => {};

  return {
    ...readable(store),
    accountId,
    openRoom,
    focus(): () => void {
      publishRoomSyncRequest('tab-focused');
      return followRoomReadMarks();
    },
    setCreating: (creating: boolean): void => store.setState({ creating }),

    /** `isDialogOpen`: whether the dialog in which the room was created is still open. */
    handleCreated(room: RoomListItem, isDialogOpen: boolean): void {
      listCreatedRoom(accountId, room);
      publishRoomSyncRequest('tab-focused');
      // A person who has closed the dialog meanwhile may be reading something else, or creating another room.
      if (!isDialogOpen) return;
      store.setState({ creating: false });
      openRoom(room.id);
    },

    async togglePin({ id, pinnedAt }: RoomSummary): Promise<void> {
      await setRoomPinned(accountId, id, !pinnedAt).catch((error) =>
        tell(failureKey(error, 'spaces_pin_failed')),
      );
    },

    async removeRoom(room: RoomSummary): Promise<void> {
      await deleteRoomRecord(accountId, room).catch((error) =>
        tell(failureKey(error, 'spaces_delete_failed')),
      );
    },

    start(): void {
      unsubscribe = endAll(subscribeRoomListSnapshots(refresh), listAnswers.subscribe(refresh));
      refresh();
    },
    stop: (): void => unsubscribe(),
  };
}
