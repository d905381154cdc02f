import { publishAgentRefreshEvent } from '@/model/agent/agentEvents';
import { publishRoomRelayEvent, publishRoomReplicaRevision } from '@/model/room/roomEvents';

const event = 'room.membership.updated';

/**
 * Publishes a change of a member that was made on this phone, like an event from the relay. Open
 * views of the room and the agent then reload at once.
 */
export function publishMembershipNotice(roomId: string, memberId: string): void {
  const frame = { type: 'event', event, payload: { event, roomId, entityId: memberId } } as const;
  publishRoomRelayEvent(frame);
  publishAgentRefreshEvent(frame);
}

/**
 * Call this instead of `publishMembershipNotice` if a member was removed or got a new session. It
 * also reports that the stored list of members has changed.
 */
export function publishMembersChange(roomId: string, memberId: string): void {
  publishMembershipNotice(roomId, memberId);
  publishRoomReplicaRevision(roomId, ['members']);
}
