import { expect, test } from 'vitest';
import type { Room, RoomMember, RoomRole } from '@/model/room/room';
import { getRoomAgentCapacity } from './roomLimits';
import { resolveRoomStanding } from './roomStanding';

const me = (role: RoomRole) => ({ principalType: 'human', ownerUserId: 'me', role }) as RoomMember;
const agents = (count: number, ownerUserId: string) =>
  Array<RoomMember>(count).fill({ ...me('owner'), principalType: 'agent', ownerUserId });

test.each<[RoomRole | null, Room['status'], Room['membershipStatus'], string[]]>([
  ['owner', 'active', undefined, ['canManage']],
  ['admin', 'active', undefined, ['canLeave']],
  ['owner', 'archived', 'active', ['readOnly']],
  ['member', 'archived', 'active', ['readOnly']],
  ['member', 'active', 'removed', ['readOnly']],
  [null, 'active', 'left', ['readOnly']],
  [null, 'active', undefined, []],
])('role %s in a room that is %s, membership %s: %j', (role, status, membershipStatus, holds) => {
  const members = [...agents(1, 'me'), ...(role ? [me(role)] : [])];
  const standing = resolveRoomStanding({ status, membershipStatus }, members, 'me');
  const rules = ['readOnly', 'canManage', 'canLeave'] as const;
  expect(rules.filter((rule) => standing[rule])).toEqual(holds);
});

test.each<[RoomRole, number, number | undefined, string | null]>([
  ['owner', 3, 0, null],
  ['admin', 0, 0, 'member'],
  ['member', 0, undefined, null],
  ['member', 1, undefined, 'member'],
  ['member', 2, 3, null],
])('a full room: %s with %i agents at a limit of %s is blocked: %s', (role, own, limit, reason) => {
  const room = limit === undefined ? {} : { limits: { maxAgentsPerMember: limit } };
  const members = [me(role), ...agents(own, 'me'), ...agents(20, 'other')];
  expect(getRoomAgentCapacity({ room, members, currentUserId: 'me' }).blockedReason).toBe(reason);
});
