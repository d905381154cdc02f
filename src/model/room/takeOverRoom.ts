import type { RoomSummary } from './room';
import { withFloor } from './roomFloor';
import { hasReadFurther, withReadMark } from './roomReadMark';
import { isAfterRoomSequence } from './roomSequence';

/**
 * Merges a room from the service's list into the record that this device holds. The list may be older
 * than that record, so it never takes back a message, a read mark or a deletion of the history.
 */
export function takeOverRoom(listed: RoomSummary, held: RoomSummary | undefined): RoomSummary {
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
