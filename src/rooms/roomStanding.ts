import type { Room, RoomMember, RoomSummary } from '@/model/room/room';
import { findOwnMembership, roomMembership } from '@/model/room/roomMembership';

type UserId = string | null | undefined;
type RoomState = Pick<Room, 'status' | 'membershipStatus'>;

/** What a person may do in a room. */
export interface RoomPermissions {
  ownMembership: RoomMember | null;
  canRename: boolean;
  canViewInvite: boolean;
  canManage: boolean;
  canAddAgent: boolean;
  canLeave: boolean;
  /** Whoever is or was in a room has a record of it. */
  canDeleteRecord: boolean;
}

export type DesktopRoomPermissions = RoomPermissions;

/** Why nobody can write in a room any more; null while they can. How one left it comes first. */
export function roomReadOnlyReason({ status, membershipStatus }: RoomState) {
  if (membershipStatus === 'removed' || membershipStatus === 'left') return membershipStatus;
  return status === 'active' ? null : 'archived';
}

/** Where a page would stand that is for those in the room. */
export function outsiderTitle(room: RoomState) {
  const reason = roomReadOnlyReason(room);
  return reason ? (`spaces_${reason}_title` as const) : 'spaces_no_permission';
}

export const isRoomReadOnly = (room: RoomState): boolean => roomReadOnlyReason(room) !== null;

/** By the member list alone, whatever the room's record says. */
export const isRoomOwner = (members: readonly RoomMember[], userId: UserId): boolean =>
  findOwnMembership(members, userId)?.role === 'owner';

/** What holds on every surface. Admins manage nothing. */
function sharedPermissions(
  room: RoomState | null | undefined,
  members: readonly RoomMember[],
  userId: UserId,
) {
  const isActive = room?.status === 'active';
  const isOwner = isRoomOwner(members, userId);
  const membership = room ? roomMembership({ room, members, userId }) : null;
  return {
    ownMembership: findOwnMembership(members, userId),
    canManage: isActive && isOwner,
    canLeave: isActive && membership === 'active' && !isOwner,
    canDeleteRecord: membership !== null && membership !== 'none',
  };
}

/** On the phone. Without a room nothing may be done. */
export function resolveRoomPermissions(
  room: RoomState | null | undefined,
  members: readonly RoomMember[],
  userId: UserId,
): RoomPermissions {
  const shared = sharedPermissions(room, members, userId);
  const isOpen = !!room && !isRoomReadOnly(room);
  return {
    ...shared,
    canRename: isOpen,
    canViewInvite: isOpen && shared.ownMembership !== null,
    canAddAgent: isOpen,
  };
}

/** On the desktop, where a member sees the invitation of a dissolved room too. */
export function resolveDesktopRoomPermissions(
  accountId: string,
  room: RoomState | null,
  members: readonly RoomMember[],
): DesktopRoomPermissions {
  const shared = sharedPermissions(room, members, accountId);
  const isMember = shared.ownMembership !== null;
  return {
    ...shared,
    canRename: isMember && room?.status === 'active',
    canViewInvite: isMember,
    canAddAgent: isMember && !!room && !isRoomReadOnly(room),
    canLeave: isMember && shared.canLeave,
  };
}

/** In the menu of a row of the desktop's list, where nobody knows the members. */
export const canRenameListedRoom = ({
  status,
  membershipRole,
}: Pick<RoomSummary, 'status' | 'membershipRole'>): boolean =>
  status === 'active' && membershipRole !== 'member';
