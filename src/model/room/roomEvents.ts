import * as read from '@/model/read/fields';
import { readRoomMessage } from '@/model/read/readRoom';
import type { RelayEventFrame } from '@/model/relay/relayFrame';
import type { RoomMessage, RoomSequence } from '@/model/room/room';
import { createEventBus } from '@/model/screen/eventBus';

const ROOM_RELAY_EVENTS = [
  'room.message.created',
  'room.created',
  'room.updated',
  'room.membership.updated',
  'room.join_request.created',
  'room.join_request.updated',
  'room.binding.updated',
] as const;

/** The payload of a relay event about a room. */
interface RoomRelayEvent {
  event: (typeof ROOM_RELAY_EVENTS)[number];
  roomId: string;
  /** For example the membership that changed. */
  entityId?: string;
  /** The new message of "room.message.created". */
  message?: RoomMessage;
}

export type RoomSyncReason =
  'relay-reconnect' | 'app-foreground' | 'network-restored' | 'tab-focused';

export type RoomBusEvent =
  | RoomRelayEvent
  | { event: 'room.read.local'; roomId: string; lastReadSequence: RoomSequence }
  | { event: 'room.sync.request'; reason: RoomSyncReason }
  /**
   * The stored copy of a room has changed. If `roomId` is null, all rooms may have changed. `scopes` names the
   * changed parts, for example "messages".
   */
  | { event: 'room.replica.updated'; roomId: string | null; scopes: string[] };

/** Whether only messages have changed, and not the room itself or its members. */
export const isRoomMessageRevision = ({ scopes }: { scopes: readonly string[] }): boolean =>
  scopes.length > 0 && scopes.every((scope) => scope === 'messages');

const readRoomRelayEvent = read.record<RoomRelayEvent>({
  event: read.needed(read.oneOf(...ROOM_RELAY_EVENTS)),
  roomId: read.id,
  entityId: read.text,
  message: readRoomMessage,
});

const bus = createEventBus<RoomBusEvent>('roomEvents');

export const subscribeRoomEvents = bus.subscribe;

/**
 * Passes a relay event on to the listeners for rooms. Returns false if the event does not concern rooms.
 */
export function publishRoomRelayEvent(frame: Pick<RelayEventFrame, 'event' | 'payload'>): boolean {
  const event = readRoomRelayEvent(frame.payload);
  // The payload of a room event repeats the event's name.
  if (event?.event !== frame.event) return false;
  bus.publish(event);
  return true;
}

export function publishRoomLocalRead(roomId: string, lastReadSequence: RoomSequence): void {
  bus.publish({ event: 'room.read.local', roomId, lastReadSequence });
}

export function publishRoomSyncRequest(reason: RoomSyncReason): void {
  bus.publish({ event: 'room.sync.request', reason });
}

export function publishRoomReplicaRevision(roomId: string | null, scopes: string[]): void {
  bus.publish({ event: 'room.replica.updated', roomId, scopes });
}
