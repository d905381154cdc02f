import { publishAgentRefreshEvent } from '@/model/agent/agentEvents';
import { publishRoomRelayEvent, publishRoomReplicaRevision } from '@/model/room/roomEvents';

const event = 'room.membership.updated';

/** The phone has changed a member: open room and agent views reload without waiting for the relay. */
export function publishMembershipNotice(roomId: string, memberId: string): void {
  const frame = { type: 'event', event, payload: { event, roomId, entityId: memberId } } as const;
  publishRoomRelayEvent(frame);
  publishAgentRefreshEvent(frame);
}

/** The same for a member that has gone or has another session, which changes the room's pages. */
export function publishMembersChange(roomId: string, memberId: string): void {
  publishMembershipNotice(roomId, memberId);
  publishRoomReplicaRevision(roomId, ['members']);
}
