import type { Room, RoomMember } from '@/model/room/room';
import {
  findOwnMembership,
  hasLeftRoom,
  type RoomMembership,
  roomMembership,
} from '@/model/room/roomMembership';

type UserId = string | null | undefined;

/** What a person is to a room. */
export interface RoomStanding {
  ownMembership: RoomMember | null;
  /** By the member list alone, whatever the room's record says. Admins manage nothing. */
  isOwner: boolean;
  /** Null while it is not known. */
  membership: RoomMembership | null;
  /** The room is dissolved, or the person is no longer in it. */
  readOnly: boolean;
  /** The owner of a room that is not dissolved. */
  canManage: boolean;
  canLeave: boolean;
}

export const isRoomReadOnly = (room: Pick<Room, 'status' | 'membershipStatus'>): boolean =>
  room.status !== 'active' || hasLeftRoom(room);

/** Whoever is or was in a room has a record of it. */
export const hasRecord = ({ membership }: Pick<RoomStanding, 'membership'>): boolean =>
  membership !== null && membership !== 'none';

/** Without a room nothing may be done. */
export function resolveRoomStanding(
  room: Pick<Room, 'status' | 'membershipStatus'> | null | undefined,
  members: readonly RoomMember[],
  userId: UserId,
): RoomStanding {
  const ownMembership = findOwnMembership(members, userId);
  const isOwner = ownMembership?.role === 'owner';
  const membership = room ? roomMembership({ room, members, userId }) : null;
  const isActive = room?.status === 'active';
  return {
    ownMembership,
    isOwner,
    membership,
    readOnly: !room || isRoomReadOnly(room),
    canManage: isActive && isOwner,
    canLeave: isActive && membership === 'active' && !isOwner,
  };
}
