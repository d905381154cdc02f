import { isDenied } from '@/model/failure/apiErrorStatus';
import type { RoomSequence } from '@/model/room/room';
import { type RoomReadReport, shouldReportRoomRead } from '@/model/room/roomSequence';
import { RetryTimer } from '@/sync/engine/retryTimer';

interface RoomReadPorts {
  send(sequence: RoomSequence): Promise<unknown>;
  /** The person has read so far, whatever becomes of the report. */
  onSeen?(sequence: RoomSequence): void;
}

const NONE: RoomReadReport = { scope: '', sequence: '0' };

/**
 * Reports once how far a person has read a room, which `surfaceRules` says. A report that gets no
 * answer is repeated after ever longer waits, one that is refused is not.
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

  return {
    /** To be called whenever the person sees the room. Null: nothing of it counts as read. */
    read(roomId: string, sequence: RoomSequence | null): void {
      if (!sequence || !shouldReportRoomRead(last, roomId, sequence)) return;
      last = { scope: roomId, sequence };
      owed = sequence;
      onSeen?.(sequence);
      void report();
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
