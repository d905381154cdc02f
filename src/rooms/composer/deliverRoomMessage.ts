import { delay } from '@/model/async/delay';
import { isDenied } from '@/model/failure/apiErrorStatus';
import type { RoomMessage, RoomMessageDraft, RoomSequence } from '@/model/room/room';
import { isWording } from '@/rooms/conversation/findSent';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { type EnteredRoomMessage, isAsSent, toMessage } from './roomComposerContents';

/** A room as its conversation reaches it. */
export interface RoomCarrier {
  /** The newest message that is known. */
  newest(): RoomSequence;
  /** Must succeed whenever the service has taken the message, also after the screen has closed. */
  send(message: RoomMessageDraft): Promise<RoomMessage>;
  /** Asks the service whether it has the message. */
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
  /** Whether the message stands in the conversation already. */
  shows(trace: RoomMessageTrace): boolean;
  /** Calls back when the conversation has changed. Gives the end of that. */
  subscribe(listener: () => void): () => void;
}

/** `sentBefore`: this one has not left, since the one that it was to take the place of has arrived. */
export type RoomMessageEnd = 'sent' | 'failed' | 'sentBefore';

const REPEAT_AFTER_MS = [1000, 3000];
const PATIENCE_MS = 20_000;

interface RoomDeliveryPorts {
  carrier(): RoomCarrier;
  /** Keeps the trace of the message, and settles when that is on disk. */
  note(trace: RoomMessageTrace | undefined): Promise<void>;
  /** False once the account or the room has gone. */
  isWanted(): boolean;
}

/**
 * Sends a message until the service has answered, under the same id each time. Where that does not
 * help, a look at the room decides.
 */
export async function deliverRoomMessage(
  entered: EnteredRoomMessage,
  { carrier, note, isWanted }: RoomDeliveryPorts,
): Promise<RoomMessageEnd> {
  const message = toMessage(entered);
  const { text, attachmentIds } = message;
  const patience = performance.now() + PATIENCE_MS;
  let { trace } = entered;
  let mayHaveArrived = trace !== undefined;

  async function attempt(): Promise<RoomMessageEnd> {
    if (trace && !isAsSent({ ...entered, trace })) {
      if (await carrier().hasSent(trace)) return 'sentBefore';
      trace = undefined;
    }
    trace ??= { text, attachmentIds, after: carrier().newest(), at: Date.now() };
    await note(trace);
    if (!isWanted()) return 'failed';
    const taken = await carrier().send(message);
    // Of two wordings under one id the service has kept the other.
    return entered.trace && !isWording(taken, message) ? 'sentBefore' : 'sent';
  }

  for (const pause of [...REPEAT_AFTER_MS, null]) {
    try {
      return await attempt();
    } catch (error) {
      if (isDenied(error)) break;
      mayHaveArrived = true;
      if (pause === null || performance.now() > patience) break;
      await delay(pause);
      if (!isWanted()) return 'failed';
    }
  }
  if (!mayHaveArrived) await note(undefined);
  else if (trace && isAsSent({ ...entered, trace })) {
    const isThere = await carrier()
      .hasSent(trace)
      .catch(() => false);
    if (isThere) return 'sent';
  }
  return 'failed';
}
