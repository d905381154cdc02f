import { isDenied } from '@/model/failure/apiErrorStatus';
import type { RoomSequence } from '@/model/room/room';
import { type RoomReadReport, shouldReportRoomRead } from '@/model/room/roomSequence';
import { RetryTimer } from '@/sync/engine/retryTimer';

interface RoomReadPorts {
  roomId: string;
  /** Whether the person sees the room now. While they don't, nothing counts as read. */
  isVisible(): boolean;
  /**
   * The sequence up to which the room counts as read. Each surface has its own rule in
   * `surfaceRules.ts`.
   */
  getReadThrough(): RoomSequence | null;
  send(sequence: RoomSequence): Promise<unknown>;
  /**
   * Called before the report is sent, so that the room counts as read on this device even if the
   * report fails.
   */
  onSeen?(sequence: RoomSequence): void;
}

const NONE: RoomReadReport = { scope: '', sequence: '0' };

/**
 * Tells the service how far a person has read a room, once for each new position. A report without an
 * answer is repeated after ever longer waits. A refused report is not repeated.
 */
export function createRoomReadReport(ports: RoomReadPorts) {
  const { roomId } = ports;
  let last = NONE;
  let unsent: RoomSequence | null = null;
  const retry = new RetryTimer(() => void send());

  async function send(): Promise<void> {
    const sequence = unsent;
    if (!sequence) return;
    try {
      await ports.send(sequence);
    } catch (error) {
      if (sequence === unsent && !isDenied(error)) return retry.schedule();
    }
    if (sequence === unsent) clear();
  }

  function clear(): void {
    unsent = null;
    retry.reset();
  }

  return {
    /** Call this after every change of the messages, and when the room becomes visible. */
    update(): void {
      const sequence = ports.isVisible() ? ports.getReadThrough() : null;
      if (!sequence || !shouldReportRoomRead(last, roomId, sequence)) return;
      last = { scope: roomId, sequence };
      unsent = sequence;
      ports.onSeen?.(sequence);
      void send();
    },

    /** Repeats an unanswered report at once. Call this when the service can be reached again. */
    retryNow(): void {
      if (!retry.isWaiting) return;
      retry.reset();
      void send();
    },

    stop(): void {
      // If the room is opened again, the report that was not sent is made once more.
      if (unsent) last = NONE;
      clear();
    },
  };
}
