import type { RoomSequence } from '@/model/room/room';
import { compareRoomSequence, isAfterRoomSequence } from '@/model/room/roomSequence';
import type { RoomConversationState } from './roomConversationState';
import type { ShownMessages } from './roomTail';

/** Messages per request of the phone. */
export const ROOM_PAGE_SIZE = 50;

/** Messages per request of the desktop, which reads them from a copy on the same computer. */
export const DESKTOP_ROOM_MESSAGE_PAGE_SIZE = 300;

/** Messages per request of a guest's browser. */
export const GUEST_ROOM_PAGE_SIZE = 50;

/** The sequence of the room's last message, if a member has loaded that message. */
function lastOfRoom({ state, room, membership, messages }: RoomConversationState) {
  const newest = messages.at(-1)?.sequence;
  if (state !== 'ready' || membership !== 'active' || !room || !newest) return null;
  return compareRoomSequence(newest, room.lastSequence) === 0 ? newest : null;
}

/**
 * The sequence up to which a person has read; null if nothing counts as read. `roomReadReport.ts`
 * calls these functions only while the room is visible. On phone and desktop, the list must also be
 * scrolled to its newest end, which the screens report with `setActive`.
 */
export const readThrough = {
  /** Only the room's last message counts, and only if no message is missing before it. */
  phone(seen: RoomConversationState, isMissingMessages: boolean): RoomSequence | null {
    const last = lastOfRoom(seen);
    if (!last || isMissingMessages || seen.tail === null) return null;
    return isAfterRoomSequence(last, seen.tail) ? null : last;
  },
  /**
   * Only the room's last message counts. The shell or the page host passes the report on to the
   * service once it has stored all earlier messages.
   */
  desktop: lastOfRoom,
  /** All messages up to the first gap count, wherever the guest has scrolled to. */
  guest: ({ messages, tail }: ShownMessages): RoomSequence | null =>
    messages.length > 0 ? tail : null,
};
