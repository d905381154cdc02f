import type { Room, RoomMember, RoomMembershipStatus } from './room';

/** "none": the person is not a member, and the room can be read by everybody. */
export type RoomMembership = RoomMembershipStatus | 'none';

type UserId = string | null | undefined;

export const findOwnMembership = (members: readonly RoomMember[], userId: UserId) =>
  members.find((member) => member.principalType === 'human' && member.ownerUserId === userId) ??
  null;

/**
 * Whether the person has left the room or was removed from it. One of their rooms without a
 * `membershipStatus` counts as a room that they are in.
 */
export const hasLeftRoom = ({ membershipStatus }: Pick<Room, 'membershipStatus'>): boolean =>
  membershipStatus === 'left' || membershipStatus === 'removed';

/** What is known of a room so far. */
interface MembershipFacts {
  room: Pick<Room, 'membershipStatus'>;
  /**
   * Comes with the room's details, not with the list of rooms. Undefined: not known yet. Null: not a
   * member.
   */
  membershipId?: string | null;
  members: readonly RoomMember[];
  userId: UserId;
}

/**
 * Whether a person is a member of a room. Null while that is unknown: missing details, or a list of
 * members that has not arrived yet, do not mean that the person is not a member.
 */
export function roomMembership(facts: MembershipFacts): RoomMembership | null {
  const { room, membershipId, members, userId } = facts;
  if (room.membershipStatus) return room.membershipStatus;
  if (membershipId || findOwnMembership(members, userId)) return 'active';
  return membershipId === null || members.length > 0 ? 'none' : null;
}
