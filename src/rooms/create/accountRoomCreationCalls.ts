import { boundTo } from '@/model/async/boundTo';
import type { RoomListItem } from '@/model/room/room';
import { useAuthStore } from '@/service/sign-in/authStore';
import { replaceUser } from '@/service/sign-in/storedSession';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { getRoomListSnapshot } from '@/storage/documents/roomListSnapshot';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** For one room: of a creation that failed, only the answer may have been lost. */
export function accountRoomCreationCalls() {
  const client = boundTo(roomAccountClient, whileSameAccount());
  const sent = new Set<string>();
  /** One of these may have the same name, and is still another room. */
  let earlierIds: string[] = [];

  async function findMade(): Promise<RoomListItem | undefined> {
    if (sent.size === 0) {
      const { rooms = [] } = getRoomListSnapshot(useAuthStore.getState().user?.id) ?? {};
      earlierIds = rooms.map(({ id }) => id);
      return undefined;
    }
    return (await client.listRooms()).find(
      ({ id, name, membershipRole }) =>
        membershipRole === 'owner' && sent.has(name) && !earlierIds.includes(id),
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
