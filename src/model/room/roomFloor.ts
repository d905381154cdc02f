import type { RoomSequence, RoomSummary } from './room';
import { isAfterRoomSequence, maxRoomSequence } from './roomSequence';

/**
 * A room's _floor_ is its `historyFromSequence`: the person cannot read older messages. When a person
 * deletes the history of a room, its floor rises. Returns whether a message is older than the floor.
 */
export const isBelowFloor = (
  { historyFromSequence }: Pick<RoomSummary, 'historyFromSequence'>,
  sequence: RoomSequence,
): boolean => isAfterRoomSequence(historyFromSequence, sequence);

/** Whether the latest message of the room is not older than `floor`. */
export const hasMessageFrom = ({ latestMessage }: RoomSummary, floor: RoomSequence): boolean =>
  !!latestMessage && !isAfterRoomSequence(floor, latestMessage.sequence);

/**
 * Returns the room as it is after the person has deleted all messages below `floor`. If the latest message
 * is not among them, it stays, and may stay unread.
 */
export const clearedBelow = (room: RoomSummary, floor: RoomSequence): RoomSummary =>
  hasMessageFrom(room, floor)
    ? room
    : { ...room, latestMessage: null, unreadCount: 0, lastReadSequence: room.lastSequence };

/** Returns the room with its floor raised to `floor`. The floor never moves down. */
export function withFloor(room: RoomSummary, floor: RoomSequence): RoomSummary {
  const historyFromSequence = maxRoomSequence(room.historyFromSequence, floor);
  const roomDetail = room.roomDetail && { ...room.roomDetail, historyFromSequence };
  return { ...clearedBelow(room, floor), historyFromSequence, roomDetail };
}
