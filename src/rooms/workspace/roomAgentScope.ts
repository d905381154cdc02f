import type { RoomMember } from '@/model/room/room';
import { isOwnRoomAgent } from '@/rooms/roomMemberRules';

type MaybeId = string | null | undefined;

/**
 * Finds the user's agent with this identity. Without `agentIdentityId`, returns the user's only
 * agent, or null if there are several or none.
 */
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

/**
 * The identity of the agent to which a workspace is restricted. If only the agent's session is
 * known, the identity is looked up in `agents`.
 */
export const resolveScopedAgentIdentity = (
  agents: readonly { sessionId: string; agentIdentityId: string }[],
  scopedSessionId?: MaybeId,
  scopedAgentIdentityId?: MaybeId,
): string | null =>
  scopedAgentIdentityId ||
  agents.find(({ sessionId }) => sessionId === scopedSessionId)?.agentIdentityId ||
  null;

/**
 * The route to the settings of the user's agent in the room. If it is not clear which agent is
 * meant, the route leads to a list of the user's agents.
 */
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
