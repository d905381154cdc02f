import type { RoomMessage, RoomSequence } from '@/model/room/room';
import { keptIfEqual } from '@/model/value/deepEqual';

/** The last read mark that was reported to the service. `scope` identifies the account and the room. */
export interface RoomReadReport {
  scope: string;
  sequence: RoomSequence;
}

/**
 * A sequence above the messages of any room. A request for the messages before this sequence returns the
 * newest page. The sequence is not larger, because not every programming language can read larger integers
 * exactly.
 */
export const ABOVE_ANY_ROOM: RoomSequence = String(Number.MAX_SAFE_INTEGER);

/** Compares two sequences as integers of any size: "9" comes before "10". */
export function compareRoomSequence(a: RoomSequence, b: RoomSequence): -1 | 0 | 1 {
  const left = toInteger(a);
  const right = toInteger(b);
  if (left === right) return 0;
  return left < right ? -1 : 1;
}

export function maxRoomSequence(a: RoomSequence, b: RoomSequence): RoomSequence {
  return compareRoomSequence(a, b) >= 0 ? a : b;
}

export function incrementRoomSequence(sequence: RoomSequence): RoomSequence {
  return String(toInteger(sequence) + 1n);
}

/** A sequence above the last known message, and above all newer ones that this device does not know yet. */
export const aboveNewest = (lastKnown: RoomSequence): RoomSequence =>
  maxRoomSequence(incrementRoomSequence(lastKnown), ABOVE_ANY_ROOM);

export function decrementRoomSequence(sequence: RoomSequence): RoomSequence {
  return isAfterRoomSequence(sequence, '0') ? String(toInteger(sequence) - 1n) : '0';
}

export function isAfterRoomSequence(a: RoomSequence, b: RoomSequence): boolean {
  return compareRoomSequence(a, b) > 0;
}

/**
 * Merges two lists of messages and sorts them. An incoming message replaces the current one with the same
 * id. If both are equal, the current object stays, so that its row is not drawn again.
 */
export function mergeRoomMessages(
  current: readonly RoomMessage[],
  incoming: readonly RoomMessage[],
): RoomMessage[] {
  const byId = new Map(current.map((message) => [message.id, message]));
  for (const message of incoming) {
    byId.set(message.id, keptIfEqual(byId.get(message.id) ?? message, message));
  }
  return [...byId.values()].sort((a, b) => compareRoomSequence(a.sequence, b.sequence));
}

/** Unique on this device; not a secret. */
export function createRoomClientMessageId(): string {
  return `room-${Date.now()}-${Math.random().toString(36).slice(2, 12)}`;
}

export function shouldReportRoomRead(
  last: RoomReadReport,
  scope: string,
  sequence: RoomSequence,
): boolean {
  return scope !== last.scope || compareRoomSequence(sequence, last.sequence) > 0;
}

/** The empty text counts as 0. Throws if the text is not a decimal integer. */
function toInteger(sequence: RoomSequence): bigint {
  if (!/^\d*$/.test(sequence)) throw new RangeError(`invalid room sequence "${sequence}"`);
  return BigInt(sequence);
}
