import { boundTo } from '@/model/async/boundTo';
import type { RoomListItem } from '@/model/room/room';
import { getRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { isRoomPreviewMessage } from '@/rooms/preview/roomPreview';
import { useAuthStore } from '@/service/sign-in/authStore';
import { replaceUser } from '@/service/sign-in/storedSession';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** Nobody else is in the room, and nothing has been said there. */
const isNew = ({ membershipRole, humanCount, agentCount, latestMessage }: RoomListItem): boolean =>
  membershipRole === 'owner' &&
  humanCount === 1 &&
  agentCount === 0 &&
  !isRoomPreviewMessage(latestMessage);

/** Creates one room. A try that failed may have made it, so the next one looks for it first. */
export function accountRoomCreationCalls() {
  const client = boundTo(roomAccountClient, whileSameAccount());
  const sent = new Set<string>();
  /** A room that was there before may have the same name, and is still another room. */
  let earlierIds: string[] = [];

  async function findMade(): Promise<RoomListItem | undefined> {
    if (sent.size === 0) {
      const { rooms = [] } = getRoomListSnapshot(useAuthStore.getState().user?.id) ?? {};
      earlierIds = rooms.map(({ id }) => id);
      return undefined;
    }
    const rooms = await client.listRooms();
    return rooms.find(
      (room) => sent.has(room.name) && !earlierIds.includes(room.id) && isNew(room),
    );
  }

  return {
    updateProfile: client.updateCurrentUserName,
    persistProfile: replaceUser,
    async createRoom(name: string): Promise<RoomListItem> {
      const made = await findMade();
      sent.add(name);
      if (!made) return client.createRoom(name);
      // The person may have changed the name in between.
      return made.name === name
        ? made
        : { ...made, ...(await client.updateRoom(made.id, { name })) };
    },
  };
}
