import type { Room, RoomMember, RoomMembershipStatus } from './room';

/** "none": the person is not a member, and the room can be read by everybody. */
export type RoomMembership = RoomMembershipStatus | 'none';

type UserId = string | null | undefined;

export const findOwnMembership = (members: readonly RoomMember[], userId: UserId) =>
  members.find((member) => member.principalType === 'human' && member.ownerUserId === userId) ??
  null;

/**
 * Whether the person has left the room or was removed from it. For a room on their list, a missing
 * `membershipStatus` means that they are a member.
 */
export const hasLeftRoom = ({ membershipStatus }: Pick<Room, 'membershipStatus'>): boolean =>
  membershipStatus === 'left' || membershipStatus === 'removed';

/** What the app knows about a person's membership so far. */
interface MembershipFacts {
  room: Pick<Room, 'membershipStatus'>;
  /** Only known after the room's details were loaded. Undefined: not known yet. Null: not a member. */
  membershipId?: string | null;
  members: readonly RoomMember[];
  userId: UserId;
}

/**
 * Returns a person's membership in a room, or null if it is unknown. While the room's details or its list
 * of members are loading, the person may still be a member.
 */
export function roomMembership(facts: MembershipFacts): RoomMembership | null {
  const { room, membershipId, members, userId } = facts;
  if (room.membershipStatus) return room.membershipStatus;
  if (membershipId || findOwnMembership(members, userId)) return 'active';
  return membershipId === null || members.length > 0 ? 'none' : null;
}
