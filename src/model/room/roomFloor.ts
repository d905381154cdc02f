import type { RoomSequence, RoomSummary } from './room';
import { isAfterRoomSequence, maxRoomSequence } from './roomSequence';

/** Whether the sequence belongs to the part of the room's history that the person no longer has. */
export const isBelowFloor = (
  { historyFromSequence }: Pick<RoomSummary, 'historyFromSequence'>,
  sequence: RoomSequence,
): boolean => isAfterRoomSequence(historyFromSequence, sequence);

export const hasMessageFrom = ({ latestMessage }: RoomSummary, floor: RoomSequence): boolean =>
  !!latestMessage && !isAfterRoomSequence(floor, latestMessage.sequence);

/** A message that has come in since the deletion stays, and stays unread. */
export const clearedBelow = (room: RoomSummary, floor: RoomSequence): RoomSummary =>
  hasMessageFrom(room, floor)
    ? room
    : { ...room, latestMessage: null, unreadCount: 0, lastReadSequence: room.lastSequence };

/** The room once its history begins at `floor`. */
export function withFloor(room: RoomSummary, floor: RoomSequence): RoomSummary {
  const historyFromSequence = maxRoomSequence(room.historyFromSequence, floor);
  const roomDetail = room.roomDetail && { ...room.roomDetail, historyFromSequence };
  return { ...clearedBelow(room, floor), historyFromSequence, roomDetail };
}
