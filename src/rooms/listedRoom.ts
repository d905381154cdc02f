import type { Room, RoomMember, RoomSummary } from '@/model/room';
import type { Subscribable } from '@/model/whenever';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/storage/roomListSnapshot';

/** A room's entry in the list of rooms, which the replica keeps true even where an event is lost. */
export interface ListedRoom extends Subscribable {
  get(): RoomSummary | undefined;
}

export const listedRoom = (accountId: string, roomId: string): ListedRoom => ({
  subscribe: subscribeRoomListSnapshots,
  get: () => getRoomListSnapshot(accountId)?.rooms.find(({ id }) => id === roomId),
});

/** Whether the list knows of a change that an open room has not heard of. */
export const listedRoomDiffers = (
  summary: RoomSummary,
  room: Room,
  members: readonly RoomMember[],
): boolean =>
  summary.name !== room.name ||
  summary.status !== room.status ||
  (summary.membershipStatus ?? 'active') !== (room.membershipStatus ?? 'active') ||
  (members.length > 0 && summary.humanCount + summary.agentCount !== members.length);
