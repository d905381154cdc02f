import { publishRoomLocalRead } from '@/model/room/roomEvents';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { getAppActivity } from '@/platform/appState';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { everyLook } from '@/sync/relay/everyLook';

const LOOK_MS = 10_000;

/**
 * No event reports that a room was read on another device. So while a list of rooms is shown and has an
 * unread room, the service is asked how far the rooms were read. Ends when the returned function is called.
 */
export const followRoomReadMarks = (): (() => void) =>
  everyLook(() => learnReadMarks().catch(() => {}), LOOK_MS);

async function learnReadMarks(): Promise<void> {
  const accountId = useAuthStore.getState().user?.id;
  if (!accountId || getAppActivity() === 'background') return;
  const isCurrent = whileSameAccount();
  const rooms = await db.getRoomSummaries(accountId);
  const unread = new Map(
    rooms.filter((room) => room.unreadCount && !hasLeftRoom(room)).map((room) => [room.id, room]),
  );
  if (unread.size === 0) return;
  const listed = await roomAccountClient.listRooms();
  if (!isCurrent()) return;
  for (const { id, lastReadSequence: read = '0' } of listed) {
    const held = unread.get(id);
    if (held && isAfterRoomSequence(read, held.lastReadSequence ?? '0')) {
      publishRoomLocalRead(id, read);
    }
  }
}
