import { delay } from '@/model/async/delay';
import { untilAnswered } from '@/model/async/untilAnswered';
import { isDenied } from '@/model/failure/apiErrorStatus';
import type { RoomMessage, RoomMessageDraft, RoomSequence } from '@/model/room/room';
import { maxRoomSequence } from '@/model/room/roomSequence';
import { hasContentOf } from '@/rooms/conversation/findSent';
import { serviceNow } from '@/service/http/serviceClock';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { type EnteredRoomMessage, isAsSent, toMessage } from './roomComposerContents';

/**
 * What sending needs from a room's conversation. A "trace" describes a request. If its answer is
 * lost, the app searches the room for a message that fits the trace.
 */
export interface RoomSendPorts {
  /** The sequence of the newest known message. */
  newest(): RoomSequence;
  /** Must resolve when the service has accepted the message, even if the screen has closed. */
  send(message: RoomMessageDraft): Promise<RoomMessage>;
  /** Asks the service whether it has the message. */
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
  shows(trace: RoomMessageTrace): boolean;
  subscribe(listener: () => void): () => void;
}

/**
 * `sentBefore`: not sent, because the version that it was to replace has reached the room.
 * `unconfirmed`: the service can't be asked whether it has the message.
 * `recalled`: the person has taken the message back while it was being sent. It may still have arrived.
 */
export type RoomMessageEnd = 'sent' | 'failed' | 'unconfirmed' | 'recalled' | 'sentBefore';

/** The pauses before a request is repeated to which the service has answered with an error. */
const REPEAT_AFTER_MS = [1000, 3000];
/**
 * No request for a message leaves later than this. The device may have slept for days since the person pressed "send",
 * and the room would then get words that no longer fit.
 */
export const LONGEST_WAIT_MS = 3_600_000;

interface RoomDeliveryPorts {
  room(): RoomSendPorts;
  /**
   * The message that was sent last. If the person has left the room and returned, the conversation may get this message
   * late. The app must not take it for the next message, which may have the same text.
   */
  lastSent: { sequence: RoomSequence };
  /** Stores the message's trace. Resolves once the trace is on disk. */
  saveTrace(trace: RoomMessageTrace | undefined): Promise<void>;
  /** False once the account has signed out or the room is gone. */
  isWanted(): boolean;
}

/**
 * Sends a message. The request is repeated with the same id until the service answers, and up to twice if the service
 * itself fails. After the last repetition, the app searches the room for the message.
 */
export async function deliverRoomMessage(
  entered: EnteredRoomMessage,
  { room, lastSent, saveTrace, isWanted }: RoomDeliveryPorts,
): Promise<RoomMessageEnd> {
  const message = toMessage(entered);
  const isOverdue = () => (entered.waited?.() ?? 0) > LONGEST_WAIT_MS;
  const { text, attachmentIds, mentionMembershipIds } = message;
  let { trace } = entered;
  let mayHaveArrived = trace !== undefined;

  async function attempt(): Promise<RoomMessageEnd> {
    // The message was changed after the last request. If that request has reached the room, the
    // service would ignore the changed message, which has the same id.
    if (trace && !isAsSent({ ...entered, trace })) {
      if (await room().hasSent(trace)) return 'sentBefore';
      trace = undefined;
    }
    const content = { text, attachmentIds, mentionMembershipIds };
    const after = maxRoomSequence(room().newest(), lastSent.sequence);
    trace ??= { ...content, after, at: serviceNow() };
    await saveTrace(trace);
    if (!isWanted()) return 'failed';
    const kept = await room()
      .send(message)
      .catch((error) => {
        mayHaveArrived ||= !isDenied(error);
        throw error;
      });
    lastSent.sequence = kept.sequence;
    // The service keeps only the first message with an id. If it returns another text, an earlier
    // version of the message has arrived first.
    return entered.trace && !hasContentOf(kept, message) ? 'sentBefore' : 'sent';
  }

  for (const pause of [...REPEAT_AFTER_MS, null]) {
    if (isOverdue()) break;
    try {
      return await untilAnswered(attempt, () => isWanted() && !isOverdue());
    } catch (error) {
      if (isDenied(error) || pause === null) break;
      await delay(pause);
      if (!isWanted()) return 'failed';
    }
  }
  // No request has reached the room, so no trace is needed.
  if (!mayHaveArrived) await saveTrace(undefined);
  else if (trace && isAsSent({ ...entered, trace })) {
    const hasArrived = await room()
      .hasSent(trace)
      .catch(() => null);
    if (hasArrived) return 'sent';
    if (hasArrived === null) return 'unconfirmed';
  }
  return 'failed';
}
