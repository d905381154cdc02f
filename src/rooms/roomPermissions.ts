import type { Room, RoomMember, RoomSummary } from '@/model/room/room';
import { findOwnMembership, roomMembership } from '@/model/room/roomMembership';

type UserId = string | null | undefined;
type RoomState = Pick<Room, 'status' | 'membershipStatus'>;

export interface RoomPermissions {
  ownMembership: RoomMember | null;
  canRename: boolean;
  canViewInvite: boolean;
  canManage: boolean;
  canAddAgent: boolean;
  canLeave: boolean;
  /** Current and former members can delete their record of the room. */
  canDeleteRecord: boolean;
}

export type DesktopRoomPermissions = RoomPermissions;

/**
 * Why the person can no longer write; null if they can. If they have left a room that was dissolved
 * later, the reason is that they have left.
 */
export function roomReadOnlyReason({ status, membershipStatus }: RoomState) {
  if (membershipStatus === 'removed' || membershipStatus === 'left') return membershipStatus;
  return status === 'active' ? null : 'archived';
}

/** The title shown instead of a page that only members may see. */
export function outsiderTitle(room: RoomState) {
  const reason = roomReadOnlyReason(room);
  return reason ? (`spaces_${reason}_title` as const) : 'spaces_no_permission';
}

export const isRoomReadOnly = (room: RoomState): boolean => roomReadOnlyReason(room) !== null;

export const isRoomOwner = (members: readonly RoomMember[], userId: UserId): boolean =>
  findOwnMembership(members, userId)?.role === 'owner';

/** The permissions that are the same on every surface. Admins can't manage a room, only owners can. */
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

/** The phone's permissions. While the room is not known, nothing is allowed. */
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

/** The desktop's permissions. Here a member also sees the invitation of a dissolved room. */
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

/**
 * Whether the desktop's list offers "rename". The list doesn't know the members of the room, so the
 * person's role decides.
 */
export const canRenameListedRoom = ({
  status,
  membershipRole,
}: Pick<RoomSummary, 'status' | 'membershipRole'>): boolean =>
  status === 'active' && membershipRole !== 'member';
