import { followListedRoom, type ListedRoom } from '@/rooms/listedRoom';
import {
  localRoomDetail,
  readStoredRoom,
  type StoredRoomStore,
  storeFetchedRoom,
} from '@/rooms/storedRoom';
import {
  isRoomAccountForbidden,
  isRoomUnavailable,
  type roomAccountClient,
} from '@/sync/account/clients/roomAccountClient';
import { hideForbiddenRoom } from '@/sync/replica/rooms/hideForbiddenRoom';
import { createRoomWorkspaceLoader } from './roomWorkspaceLoader';

interface RoomWorkspacePorts {
  accountId: string;
  roomId: string;
  isSignedIn(): boolean;
  client: Pick<typeof roomAccountClient, 'getRoom' | 'listMembers'>;
  /** Refuses every call once the account has signed out. */
  store: StoredRoomStore;
  listed: ListedRoom;
}

/**
 * Loads a workspace on the phone. First shows what the list of rooms contains, then the stored
 * room, and then the service's answer.
 */
export function createRoomWorkspaceData(ports: RoomWorkspacePorts) {
  const { accountId, roomId, isSignedIn, client, store, listed } = ports;
  const summary = listed.get();
  let hasFetched = false;
  return createRoomWorkspaceLoader({
    roomId,
    isSignedIn,
    known: summary && !summary.isHidden ? { room: localRoomDetail(summary) } : null,
    isHidden: summary?.isHidden,
    showsRetry: true,

    async read(show, isWanted, { membersLoaded, hasAsked }) {
      if (!membersLoaded && !hasAsked) {
        const stored = await readStoredRoom(store, accountId, roomId).catch(() => null);
        if (!isWanted()) return;
        if (stored) show(stored, false);
      }
      const [answer, members] = await Promise.all([
        client.getRoom(roomId),
        client.listMembers(roomId),
      ]);
      if (!isWanted()) return;
      const fetched = { ...answer, members };
      show(fetched, true);
      // If the room is no longer stored after the first load, it was deleted and must not be stored
      // again.
      const onlyIfStored = hasFetched;
      hasFetched = true;
      await storeFetchedRoom(store, accountId, fetched, { onlyIfStored }).catch(() => {});
    },

    isLost: isRoomUnavailable,

    async forget(error) {
      if (isRoomAccountForbidden(error)) await hideForbiddenRoom(store, accountId, roomId);
    },

    watch: (reload, getShown) =>
      followListedRoom(listed, getShown, (isOutdated) => isOutdated && reload()),
  });
}
