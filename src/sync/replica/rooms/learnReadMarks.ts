import { publishRoomLocalRead } from '@/model/room/roomEvents';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { getAppActivity } from '@/platform/appState';
import type { RoomReplicaContext } from './roomReplicaContext';

/**
 * No event tells that a room was read on another device. So while one is unread here, and somebody
 * may be looking, the service is asked for its mark.
 */
export async function learnReadMarks({
  accountId,
  store,
  api,
}: Pick<RoomReplicaContext, 'accountId' | 'store' | 'api'>): Promise<void> {
  if (getAppActivity() === 'background') return;
  const held = new Map((await store.getRoomSummaries(accountId)).map((room) => [room.id, room]));
  const isUnread = [...held.values()].some((room) => room.unreadCount && !hasLeftRoom(room));
  if (!isUnread) return;
  for (const { id, lastReadSequence: read = '0' } of await api.listRooms()) {
    const room = held.get(id);
    if (room?.unreadCount && isAfterRoomSequence(read, room.lastReadSequence ?? '0')) {
      publishRoomLocalRead(id, read);
    }
  }
}
