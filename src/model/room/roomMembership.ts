import type { Room, RoomMember, RoomMembershipStatus } from './room';

/** "none": the person is a stranger, in a room that everybody may read. */
export type RoomMembership = RoomMembershipStatus | 'none';

type UserId = string | null | undefined;

export const findOwnMembership = (members: readonly RoomMember[], userId: UserId) =>
  members.find((member) => member.principalType === 'human' && member.ownerUserId === userId) ??
  null;

/** Left of their own accord, or removed. Whoever is not said to have left a room of theirs is in it. */
export const hasLeftRoom = ({ membershipStatus }: Pick<Room, 'membershipStatus'>): boolean =>
  membershipStatus === 'left' || membershipStatus === 'removed';

/** What has been told of a room so far. */
interface MembershipFacts {
  room: Pick<Room, 'membershipStatus'>;
  /** Only the room itself tells it. Undefined: not yet. Null: the person has none. */
  membershipId?: string | null;
  members: readonly RoomMember[];
  userId: UserId;
}

/**
 * Whether a person takes part in a room. Null while nobody has said: neither missing details nor a
 * list of members that has yet to come make anybody a stranger.
 */
export function roomMembership(facts: MembershipFacts): RoomMembership | null {
  const { room, membershipId, members, userId } = facts;
  if (room.membershipStatus) return room.membershipStatus;
  if (membershipId || findOwnMembership(members, userId)) return 'active';
  return membershipId === null || members.length > 0 ? 'none' : null;
}
