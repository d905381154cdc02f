import type { ProfileAvatar } from '@/model/account/authUser';
import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { linkedAgentSessionId } from '@/rooms/roomMemberRules';

/** One of the user's agents in a room. Each agent has a page with its private chat. */
export interface RoomWorkspaceAgent {
  membershipId: string;
  /** May be empty. */
  agentIdentityId: string;
  sessionId: string;
  name: string;
  avatar?: ProfileAvatar | null;
  ownerAvatar?: ProfileAvatar | null;
  ownerDisplayName?: string;
  activationMode?: RoomActivationMode;
  /** Set if the agent was removed from the room while its private chat was open. */
  isRemoved?: boolean;
}

export function getRoomWorkspaceAgents(
  members: readonly RoomMember[],
  userId: string | null | undefined,
): RoomWorkspaceAgent[] {
  return members.flatMap((member) => {
    const sessionId = linkedAgentSessionId(member, userId);
    if (!sessionId) return [];
    const { avatar, ownerAvatar, ownerDisplayName, ownBinding } = member;
    return {
      sessionId,
      avatar,
      ownerAvatar,
      ownerDisplayName,
      membershipId: member.id,
      agentIdentityId: member.agentIdentityId || ownBinding?.agentIdentityId || '',
      name: member.displayAlias,
      activationMode: ownBinding?.activationMode,
    };
  });
}

/** Page 0 is the group conversation. */
export const getRoomWorkspacePageIndex = (
  sessionIds: readonly string[],
  sessionId: string | null,
): number => (sessionId ? sessionIds.indexOf(sessionId) + 1 : 0);

export const getRoomWorkspaceSessionIdAtPage = (
  sessionIds: readonly string[],
  page: number,
): string | null => sessionIds[Math.min(page, sessionIds.length) - 1] ?? null;

/**
 * What the details button in the header opens: the settings of the agent whose page is open, or
 * those of the room.
 */
export const getRoomWorkspaceHeaderDetailsTarget = (
  showsDetailsInline: boolean,
  activeSessionId: string | null,
): 'room' | 'agent' => (!showsDetailsInline && activeSessionId ? 'agent' : 'room');
