import type { RoomSummary } from './room';
import { withFloor } from './roomFloor';
import { hasReadFurther, withReadMark } from './roomReadMark';
import { isAfterRoomSequence } from './roomSequence';

/**
 * Merges a room from the service's list with the record that this device has. The list may be older than
 * that record. So the newer message, the later read mark and the higher floor (see `roomFloor.ts`) are
 * used.
 */
export function mergeListedRoom(listed: RoomSummary, held: RoomSummary | undefined): RoomSummary {
  if (!held) return listed;
  let room = listed;
  if (isAfterRoomSequence(held.lastSequence, listed.lastSequence)) {
    room = {
      ...listed,
      lastSequence: held.lastSequence,
      latestMessage: held.latestMessage ?? listed.latestMessage,
      updatedAt: held.latestMessage?.createdAt ?? held.updatedAt,
      unreadCount: held.unreadCount ? 1 : 0,
    };
  }
  if (hasReadFurther(held, room)) room = withReadMark(room, held.lastReadSequence ?? '0');
  const floor = held.historyFromSequence;
  return isAfterRoomSequence(floor, room.historyFromSequence) ? withFloor(room, floor) : room;
}
