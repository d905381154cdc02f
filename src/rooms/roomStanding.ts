import type { Room, RoomMember, RoomMembershipStatus } from '@/model/room/room';

type UserId = string | null | undefined;

/** What a person is to a room. */
export interface RoomStanding {
  ownMembership: RoomMember | null;
  /** By the member list alone, whatever the room's record says. Admins manage nothing. */
  isOwner: boolean;
  membershipStatus: RoomMembershipStatus | null;
  /** The room is dissolved, or the person is no longer in it. */
  readOnly: boolean;
  /** The owner of a room that is not dissolved. */
  canManage: boolean;
  canLeave: boolean;
}

export const findOwnMembership = (members: readonly RoomMember[], userId: UserId) =>
  members.find((member) => member.principalType === 'human' && member.ownerUserId === userId) ??
  null;

export const isRoomReadOnly = (room: Pick<Room, 'status' | 'membershipStatus'>): boolean =>
  room.status !== 'active' || (room.membershipStatus ?? 'active') !== 'active';

/** Without a room nothing may be done. */
export function resolveRoomStanding(
  room: Pick<Room, 'status' | 'membershipStatus'> | null | undefined,
  members: readonly RoomMember[],
  userId: UserId,
): RoomStanding {
  const ownMembership = findOwnMembership(members, userId);
  const isOwner = ownMembership?.role === 'owner';
  const membershipStatus = room?.membershipStatus ?? (ownMembership ? 'active' : null);
  const isActive = room?.status === 'active';
  return {
    ownMembership,
    isOwner,
    membershipStatus,
    readOnly: !room || isRoomReadOnly(room),
    canManage: isActive && isOwner,
    canLeave: isActive && membershipStatus === 'active' && !isOwner,
  };
}
