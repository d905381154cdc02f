import type { Room, RoomInvitation, RoomMember } from '@/model/room/room';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { roomAddress } from '@/rooms/roomNavigation';
import { hasRecord, resolveRoomStanding } from '@/rooms/roomStanding';

export interface DesktopRoomPermissions {
  ownMembership: RoomMember | null;
  canViewInvite: boolean;
  /** Only the owner, not an admin. */
  canManage: boolean;
  canAddAgent: boolean;
  canLeave: boolean;
  canDeleteRecord: boolean;
}

/** What the account may do in a room. Without a room that is nothing. */
export function resolveDesktopRoomPermissions(
  accountId: string,
  room: Pick<Room, 'status' | 'membershipStatus'> | null,
  members: readonly RoomMember[],
): DesktopRoomPermissions {
  const standing = resolveRoomStanding(room, members, accountId);
  const { ownMembership, canManage } = standing;
  const isMember = ownMembership !== null;
  return {
    ...{ ownMembership, canManage },
    canViewInvite: isMember,
    canAddAgent: isMember && !standing.readOnly,
    canLeave: isMember && standing.canLeave,
    canDeleteRecord: hasRecord(standing),
  };
}

/** One's own agents that can be opened. */
export const resolveDesktopOwnRoomAgents = (accountId: string, members: readonly RoomMember[]) =>
  ownAgentsOf(members, accountId).filter(({ agentIdentityId }) => agentIdentityId);

export interface DesktopRoomMemberRow {
  member: RoomMember;
  depth: 0 | 1;
  /** The person beneath whom an agent stands. */
  owner: RoomMember | null;
}

/** People in the given order, each with their agents; then the agents whose person is not there. */
export function buildDesktopRoomMemberRows(members: readonly RoomMember[]): DesktopRoomMemberRow[] {
  const people = members.filter(({ principalType }) => principalType === 'human');
  const agents = members.filter(({ principalType }) => principalType === 'agent');
  const isOf = (person: RoomMember) => (agent: RoomMember) =>
    agent.parentHumanMembershipId === person.id;
  return [
    ...people.flatMap((person): DesktopRoomMemberRow[] => [
      { member: person, depth: 0, owner: null },
      ...agents
        .filter(isOf(person))
        .map((member) => ({ member, depth: 1 as const, owner: person })),
    ]),
    ...agents
      .filter((agent) => !people.some((person) => isOf(person)(agent)))
      .map((member) => ({ member, depth: 0 as const, owner: null })),
  ];
}

/** A closed room is opened by its plain address; everybody else needs the invitation. */
export const resolveDesktopRoomShareUrl = (
  { id, joinPolicy }: Pick<Room, 'id' | 'joinPolicy'>,
  invite: RoomInvitation | null,
): string | null => (joinPolicy === 'closed' ? roomAddress(id) : (invite?.url ?? null));
