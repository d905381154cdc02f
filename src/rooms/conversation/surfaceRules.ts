import type { RoomSequence } from '@/model/room/room';
import { compareRoomSequence, isAfterRoomSequence } from '@/model/room/roomSequence';
import type { RoomConversationState } from './roomConversationState';
import type { ShownMessages } from './roomTail';

/** So many messages the phone asks the service for at a time. */
export const ROOM_PAGE_SIZE = 50;

/** So many the desktop reads of its host's copy, which is at hand. */
export const DESKTOP_ROOM_MESSAGE_PAGE_SIZE = 300;

/** So many a guest's browser asks the service for. */
export const GUEST_ROOM_PAGE_SIZE = 50;

/** The room's last message, if it stands in the list of a member. */
function lastOfRoom({ state, room, membership, messages }: RoomConversationState) {
  const newest = messages.at(-1)?.sequence;
  if (state !== 'ready' || membership !== 'active' || !room || !newest) return null;
  return compareRoomSequence(newest, room.lastSequence) === 0 ? newest : null;
}

/**
 * Up to where a person has read; null while nothing counts as read. Asked only while the room is on show,
 * and on phone and desktop at the end of its list: the screens say so with `setActive`.
 */
export const readThrough = {
  /** Only the room's last message counts, and only once nothing is missing below it. */
  phone(seen: RoomConversationState, isMissingMessages: boolean): RoomSequence | null {
    const last = lastOfRoom(seen);
    if (!last || isMissingMessages || seen.tail === null) return null;
    return isAfterRoomSequence(last, seen.tail) ? null : last;
  },
  /** Only the room's last message counts. The host waits with the report until it has the others. */
  desktop: lastOfRoom,
  /** All that has come without a gap counts, wherever the guest has scrolled to. */
  guest: ({ messages, tail }: ShownMessages): RoomSequence | null =>
    messages.length > 0 ? tail : null,
};
