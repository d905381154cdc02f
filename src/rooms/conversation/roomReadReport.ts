import type { RoomSequence } from '@/model/room/room';
import {
  compareRoomSequence,
  type RoomReadReport,
  shouldReportRoomRead,
} from '@/model/room/roomSequence';
import type { RoomConversationState } from './roomConversationState';

export interface RoomReadPorts {
  send(sequence: RoomSequence): Promise<unknown>;
  onReported?(sequence: RoomSequence): void;
  /** The next call reports that sequence again. */
  onFailed?(error: unknown): void;
}

const NONE: RoomReadReport = { scope: '', sequence: '0' };

type Seen = Pick<RoomConversationState, 'room' | 'membershipId' | 'messages'>;

/**
 * Gives the function to call with what the person sees, whenever they see it. It reports a member's
 * newest message once, and only if that is the room's last.
 */
export function createRoomReadReport({ send, onReported, onFailed }: RoomReadPorts) {
  let last = NONE;

  return ({ room, membershipId, messages }: Seen): void => {
    const newest = messages.at(-1)?.sequence;
    if (!room || !membershipId || !newest || !shouldReportRoomRead(last, room.id, newest)) return;
    if (compareRoomSequence(newest, room.lastSequence) !== 0) return;
    const mark = { scope: room.id, sequence: newest };
    last = mark;
    send(newest).then(
      () => onReported?.(newest),
      (error) => {
        if (last === mark) last = NONE;
        onFailed?.(error);
      },
    );
  };
}
