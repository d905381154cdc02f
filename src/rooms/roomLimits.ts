import type { Room, RoomLimits, RoomMember } from '@/model/room/room';
import { isRoomOwner } from './roomPermissions';

export const ROOM_CAPACITY_DEFAULTS: Readonly<RoomLimits> = Object.freeze({
  maxHumanMembers: 100,
  maxAgentsPerMember: 1,
  maxAgentsPerRoom: 20,
  maxAutoFollowAgents: 3,
});

/** The values that an owner can choose for `maxAgentsPerMember`. */
export const AGENT_LIMIT_CHOICES = [0, 1, 2, 3, 4, 5] as const;

export const LONGEST_ROOM_NAME = 80;

type LimitedRoom = Pick<Room, 'limits'> | null | undefined;

export interface RoomAgentCapacity {
  limits: RoomLimits;
  agentCount: number;
  ownAgentCount: number;
  isOwner: boolean;
  /** "member": the person has reached `maxAgentsPerMember`. */
  blockedReason: 'member' | null;
}

export const resolveRoomLimits = (room: LimitedRoom): RoomLimits => ({
  ...ROOM_CAPACITY_DEFAULTS,
  ...room?.limits,
});

/** Whether the person may add another agent. Only the service checks the room's other limits. */
export function getRoomAgentCapacity({
  room,
  members,
  currentUserId,
}: {
  room: LimitedRoom;
  members: readonly RoomMember[];
  currentUserId: string | null | undefined;
}): RoomAgentCapacity {
  const limits = resolveRoomLimits(room);
  const agents = members.filter(({ principalType }) => principalType === 'agent');
  const ownAgentCount = agents.filter(({ ownerUserId }) => ownerUserId === currentUserId).length;
  const isOwner = isRoomOwner(members, currentUserId);
  const blockedReason = !isOwner && ownAgentCount >= limits.maxAgentsPerMember ? 'member' : null;
  return { limits, agentCount: agents.length, ownAgentCount, isOwner, blockedReason };
}
