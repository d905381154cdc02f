import type { Agent } from '@/model/agent/agent';
import { nonEmptyText } from '@/model/read/fields';
import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { isRecord } from '@/model/value/isRecord';
import type { RoomAgentCapacity } from '@/rooms/roomLimits';
import { isBound } from '@/rooms/roomMemberRules';

/**
 * The ids of all agents in the room: those in the list of members, those with a session in the
 * room, and `extraIds`, which were just added and may not be listed yet.
 */
export function getAddedRoomAgentIds(
  agents: readonly Agent[],
  members: readonly RoomMember[],
  roomId: string,
  extraIds: readonly string[] = [],
): Set<string> {
  const listed = members
    .filter(({ principalType }) => principalType === 'agent')
    .flatMap((member) => member.agentIdentityId || member.ownBinding?.agentIdentityId || []);
  const serving = agents.filter(({ sessions }) =>
    sessions.some(({ room }) => room?.roomId === roomId && room.status !== 'detached'),
  );
  return new Set([...extraIds, ...listed, ...serving.map(({ id }) => id)]);
}

export function toggleRoomAgentSelection(
  selected: readonly string[],
  agentId: string,
  addedIds: ReadonlySet<string>,
): readonly string[] {
  if (addedIds.has(agentId)) return selected;
  return selected.includes(agentId)
    ? selected.filter((id) => id !== agentId)
    : [...selected, agentId];
}

/**
 * Whether the person may select no further agent. `chosen`: the number of agents selected so far.
 */
export const isSelectionFull = (capacity: RoomAgentCapacity, chosen: number): boolean =>
  !capacity.isOwner && capacity.ownAgentCount + chosen >= capacity.limits.maxAgentsPerMember;

/** Why an agent cannot be selected; null if it can. */
export function selectionHindrance(
  agent: Pick<Agent, 'description'>,
  capacity: RoomAgentCapacity,
  chosen: number,
): 'description' | 'limit' | null {
  if (!agent.description.trim()) return 'description';
  return isSelectionFull(capacity, chosen) ? 'limit' : null;
}

interface ExpectedBinding {
  roomId: string;
  agentIdentityId: string;
  kivoSessionId: string;
  activationMode: RoomActivationMode;
}

/**
 * Reads a binding, which connects an agent's session with a room, from a machine's answer. Returns
 * null if the binding is incomplete or not the expected one.
 */
export function readManagedRoomBinding(payload: unknown, expected: ExpectedBinding) {
  const binding = isRecord(payload) && payload.binding;
  if (!isRecord(binding)) return null;
  const bindingId = nonEmptyText(binding.id);
  const memberId = nonEmptyText(binding.agentMembershipId);
  const isExpected =
    binding.roomId === expected.roomId &&
    binding.agentIdentityId === expected.agentIdentityId &&
    binding.kivoSessionId === expected.kivoSessionId &&
    binding.activationMode === expected.activationMode &&
    isBound(binding);
  return isExpected && bindingId && memberId ? { bindingId, memberId } : null;
}
