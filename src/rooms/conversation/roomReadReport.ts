import type { RoomSequence } from '@/model/room';
import { compareRoomSequence, isAfterRoomSequence } from '@/model/roomSequence';
import type { RoomConversationState } from './roomConversationState';

export interface RoomReadPorts {
  send(sequence: RoomSequence): Promise<unknown>;
  onReported?(sequence: RoomSequence): void;
  /** The next call reports that sequence again. */
  onFailed?(error: unknown): void;
}

type Seen = Pick<RoomConversationState, 'room' | 'membershipId' | 'messages'>;

/**
 * Gives the function to call with what the person sees, whenever they see it. It reports a member's
 * newest message once, and only if that is the room's last.
 */
export function createRoomReadReport({ send, onReported, onFailed }: RoomReadPorts) {
  let reported: RoomSequence = '0';

  return ({ room, membershipId, messages }: Seen): void => {
    const newest = messages.at(-1)?.sequence;
    if (!room || !membershipId || !newest || !isAfterRoomSequence(newest, reported)) return;
    if (compareRoomSequence(newest, room.lastSequence) !== 0) return;
    reported = newest;
    send(newest).then(
      () => onReported?.(newest),
      (error) => {
        if (reported === newest) reported = '0';
        onFailed?.(error);
      },
    );
  };
}
