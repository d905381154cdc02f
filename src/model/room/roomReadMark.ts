import type { RoomSequence, RoomSummary } from './room';
import { isBelowFloor } from './roomFloor';
import { isAfterRoomSequence, maxRoomSequence } from './roomSequence';

type Marked = Pick<RoomSummary, 'lastReadSequence'>;

/** Whether the read mark of `room` is later than that of `other`, another record of the same room. */
export const hasReadFurther = (room: Marked, other: Marked): boolean =>
  isAfterRoomSequence(room.lastReadSequence ?? '0', other.lastReadSequence ?? '0');

/**
 * Moves the read mark up to `sequence`, but never back. If the person has deleted all messages of the room,
 * nothing is unread.
 */
export function withReadMark(room: RoomSummary, sequence: RoomSequence): RoomSummary {
  const lastReadSequence = maxRoomSequence(room.lastReadSequence ?? '0', sequence);
  const hasHistory = !isBelowFloor(room, room.lastSequence);
  const unreadCount =
    hasHistory && isAfterRoomSequence(room.lastSequence, lastReadSequence) ? 1 : 0;
  return { ...room, lastReadSequence, unreadCount };
}
