import type { RoomSequence, RoomSummary } from './room';
import { isBelowFloor } from './roomFloor';
import { isAfterRoomSequence, maxRoomSequence } from './roomSequence';

type Marked = Pick<RoomSummary, 'lastReadSequence'>;

/** Whether somebody has read further than the other record of the same room says. */
export const hasReadFurther = (room: Marked, other: Marked): boolean =>
  isAfterRoomSequence(room.lastReadSequence ?? '0', other.lastReadSequence ?? '0');

/** A read mark never moves back. Deleted history is not unread: nobody could ever read it. */
export function withReadMark(room: RoomSummary, sequence: RoomSequence): RoomSummary {
  const lastReadSequence = maxRoomSequence(room.lastReadSequence ?? '0', sequence);
  const hasHistory = !isBelowFloor(room, room.lastSequence);
  const unreadCount =
    hasHistory && isAfterRoomSequence(room.lastSequence, lastReadSequence) ? 1 : 0;
  return { ...room, lastReadSequence, unreadCount };
}
