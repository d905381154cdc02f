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
  /** The phone's own copy changed; `roomId` null stands for all rooms. */
  | { event: 'room.replica.updated'; roomId: string | null; scopes: string[] };

/** Whether a revision concerns messages only. The room itself and its members are then unchanged. */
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

/** Offers a relay event to the room listeners; false when it does not concern rooms. */
export function publishRoomRelayEvent(frame: Pick<RelayEventFrame, 'event' | 'payload'>): boolean {
  const told = readRoomRelayEvent(frame.payload);
  if (told?.event !== frame.event) return false;
  bus.publish(told);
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
