import { boundTo } from '@/model/async/boundTo';
import type { RoomListItem } from '@/model/room/room';
import { getRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { isRoomPreviewMessage } from '@/rooms/preview/roomPreview';
import { useAuthStore } from '@/service/sign-in/authStore';
import { replaceUser } from '@/service/sign-in/storedSession';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** Whether the room has no other members and no messages. */
const isNew = ({ membershipRole, humanCount, agentCount, latestMessage }: RoomListItem): boolean =>
  membershipRole === 'owner' &&
  humanCount === 1 &&
  agentCount === 0 &&
  !isRoomPreviewMessage(latestMessage);

/**
 * The requests that create a room. If the answer was lost, the room exists although the attempt
 * seems to have failed. The next attempt therefore first searches the list for the new room.
 */
export function accountRoomCreationCalls() {
  const client = boundTo(roomAccountClient, whileSameAccount());
  const sent = new Set<string>();
  /** The rooms that existed before the first attempt. One of them may have the same name. */
  let earlierIds: string[] = [];

  async function findCreated(): Promise<RoomListItem | undefined> {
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
      const created = await findCreated();
      sent.add(name);
      if (!created) return client.createRoom(name);
      // The person may have changed the name between the attempts.
      return created.name === name
        ? created
        : { ...created, ...(await client.updateRoom(created.id, { name })) };
    },
  };
}
