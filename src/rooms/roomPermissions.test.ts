import { expect, test } from 'vitest';
import type { Room, RoomMember, RoomRole } from '@/model/room/room';
import { getRoomAgentCapacity } from './roomLimits';
import {
  resolveDesktopRoomPermissions,
  resolveRoomPermissions,
  roomReadOnlyReason,
} from './roomPermissions';

const me = (role: RoomRole) => ({ principalType: 'human', ownerUserId: 'me', role }) as RoomMember;
const agents = (count: number, ownerUserId: string) =>
  Array<RoomMember>(count).fill({ ...me('owner'), principalType: 'agent', ownerUserId });

const allowed = (permissions: object) =>
  Object.entries(permissions)
    .filter(([, holds]) => holds === true)
    .map(([name]) => name.replace('can', ''))
    .sort()
    .join(' ');

const MEMBER = 'AddAgent DeleteRecord Leave Rename ViewInvite';
const OWNER = 'AddAgent DeleteRecord Manage Rename ViewInvite';

test.each<[RoomRole | null, Room['status'], Room['membershipStatus'], string, string?]>([
  ['owner', 'active', undefined, OWNER],
  ['admin', 'active', undefined, MEMBER],
  ['owner', 'archived', 'active', 'DeleteRecord', 'DeleteRecord ViewInvite'],
  ['member', 'archived', 'active', 'DeleteRecord', 'DeleteRecord ViewInvite'],
  [null, 'active', 'removed', 'DeleteRecord'],
  [null, 'archived', 'left', 'DeleteRecord'],
  [null, 'active', undefined, 'AddAgent Rename', ''],
])(
  'role %s in a room that is %s, membership %s: %s',
  (role, status, membershipStatus, onPhone, onDesktop = onPhone) => {
    const members = [...agents(1, 'me'), ...(role ? [me(role)] : [])];
    const room = { status, membershipStatus };
    expect(allowed(resolveRoomPermissions(room, members, 'me'))).toBe(onPhone);
    expect(allowed(resolveDesktopRoomPermissions('me', room, members))).toBe(onDesktop);
  },
);

test.each([
  ['active', undefined, null],
  ['archived', 'active', 'archived'],
  ['archived', 'removed', 'removed'],
  ['active', 'left', 'left'],
] as const)(
  'the reason why a room that is %s with the membership %s is read-only: %s',
  (status, own, reason) => {
    expect(roomReadOnlyReason({ status, membershipStatus: own })).toBe(reason);
  },
);

test.each<[RoomRole, number, number | undefined, string | null]>([
  ['owner', 3, 0, null],
  ['admin', 0, 0, 'member'],
  ['member', 0, undefined, null],
  ['member', 1, undefined, 'member'],
  ['member', 2, 3, null],
])(
  'in a full room, a person with the role %s, %i agents and a limit of %s may add no agent because of: %s',
  (role, own, limit, reason) => {
    const room = limit === undefined ? {} : { limits: { maxAgentsPerMember: limit } };
    const members = [me(role), ...agents(own, 'me'), ...agents(20, 'other')];
    expect(getRoomAgentCapacity({ room, members, currentUserId: 'me' }).blockedReason).toBe(reason);
  },
);
