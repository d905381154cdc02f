import type { RoomMember } from '@/model/room/room';
import { isOwnRoomAgent } from '@/rooms/roomMemberRules';

type MaybeId = string | null | undefined;

/** The user's agent that is meant: the one named, or without a name the only one. */
export function selectRoomParticipationAgent(
  members: readonly RoomMember[],
  userId: MaybeId,
  agentIdentityId?: MaybeId,
): RoomMember | null {
  const own = members.filter((member) => isOwnRoomAgent(member, userId) && member.agentIdentityId);
  if (agentIdentityId)
    return own.find((agent) => agent.agentIdentityId === agentIdentityId) ?? null;
  return own.length === 1 ? (own[0] ?? null) : null;
}

/** The agent that a scoped workspace belongs to. */
export const resolveScopedAgentIdentity = (
  agents: readonly { sessionId: string; agentIdentityId: string }[],
  scopedSessionId?: MaybeId,
  scopedAgentIdentityId?: MaybeId,
): string | null =>
  scopedAgentIdentityId ||
  agents.find(({ sessionId }) => sessionId === scopedSessionId)?.agentIdentityId ||
  null;

/** The agent's own screen in this room, or the list of the user's agents where no single one is meant. */
export function roomAgentSettingsHref(
  roomId: string,
  members: readonly RoomMember[],
  userId: MaybeId,
  agentIdentityId?: MaybeId,
) {
  const agentId = selectRoomParticipationAgent(members, userId, agentIdentityId)?.agentIdentityId;
  return agentId
    ? ({
        pathname: '/(main)/agents/[agentId]',
        params: { agentId, contextRoomId: roomId },
      } as const)
    : ({
        pathname: '/(main)/spaces/agent-settings',
        params: { roomId, agentIdentityId: agentIdentityId ?? '' },
      } as const);
}
