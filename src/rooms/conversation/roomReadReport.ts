import { isDenied } from '@/model/failure/apiErrorStatus';
import type { RoomSequence } from '@/model/room/room';
import {
  compareRoomSequence,
  type RoomReadReport,
  shouldReportRoomRead,
} from '@/model/room/roomSequence';
import { RetryTimer } from '@/sync/engine/retryTimer';
import type { RoomConversationState } from './roomConversationState';

export interface RoomReadPorts {
  send(sequence: RoomSequence): Promise<unknown>;
  /** The person has read so far, whatever becomes of the report. */
  onSeen?(sequence: RoomSequence): void;
}

const NONE: RoomReadReport = { scope: '', sequence: '0' };

type Seen = Pick<RoomConversationState, 'room' | 'membership' | 'messages'>;

/**
 * Reports a member's newest message as read, once, and only if that is the room's last. A report
 * that gets no answer is repeated after ever longer waits, one that is refused is not.
 */
export function createRoomReadReport({ send, onSeen }: RoomReadPorts) {
  let last = NONE;
  let owed: RoomSequence | null = null;
  const retry = new RetryTimer(() => void report());

  async function report(): Promise<void> {
    const sequence = owed;
    if (!sequence) return;
    try {
      await send(sequence);
    } catch (error) {
      if (sequence === owed && !isDenied(error)) return retry.schedule();
    }
    if (sequence === owed) settle();
  }

  function settle(): void {
    owed = null;
    retry.reset();
  }

  /** They have seen all that the room has up to here. */
  function read(roomId: string, sequence: RoomSequence): void {
    if (!shouldReportRoomRead(last, roomId, sequence)) return;
    last = { scope: roomId, sequence };
    owed = sequence;
    onSeen?.(sequence);
    void report();
  }

  return {
    read,

    /** To be called with what the person sees, whenever they see it. */
    see({ room, membership, messages }: Seen): void {
      const newest = messages.at(-1)?.sequence;
      if (!room || membership !== 'active' || !newest) return;
      if (compareRoomSequence(newest, room.lastSequence) === 0) read(room.id, newest);
    },

    /** The service can be reached again. */
    hurry(): void {
      if (!retry.isWaiting) return;
      retry.reset();
      void report();
    },

    stop(): void {
      if (owed) last = NONE;
      settle();
    },
  };
}
