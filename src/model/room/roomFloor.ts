import type { RoomSequence, RoomSummary } from './room';
import { isAfterRoomSequence, maxRoomSequence } from './roomSequence';

/**
 * Whether a message lies below the room's floor: `historyFromSequence`, where the history begins that the
 * person can read. Deleting the history of a room raises its floor.
 */
export const isBelowFloor = (
  { historyFromSequence }: Pick<RoomSummary, 'historyFromSequence'>,
  sequence: RoomSequence,
): boolean => isAfterRoomSequence(historyFromSequence, sequence);

export const hasMessageFrom = ({ latestMessage }: RoomSummary, floor: RoomSequence): boolean =>
  !!latestMessage && !isAfterRoomSequence(floor, latestMessage.sequence);

/**
 * The room after the person has deleted its history below `floor`. A latest message from above the floor
 * stays, and stays unread.
 */
export const clearedBelow = (room: RoomSummary, floor: RoomSequence): RoomSummary =>
  hasMessageFrom(room, floor)
    ? room
    : { ...room, latestMessage: null, unreadCount: 0, lastReadSequence: room.lastSequence };

/** The room with its floor raised to `floor`. */
export function withFloor(room: RoomSummary, floor: RoomSequence): RoomSummary {
  const historyFromSequence = maxRoomSequence(room.historyFromSequence, floor);
  const roomDetail = room.roomDetail && { ...room.roomDetail, historyFromSequence };
  return { ...clearedBelow(room, floor), historyFromSequence, roomDetail };
}
