import type { RoomMember } from '@/model/room/room';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';

/** The facts about an agent that other members of the room can see. */
export function agentProfile(agent: RoomMember, members: readonly RoomMember[]) {
  const participation = getRoomMemberParticipation(agent);
  const modes = [agent.agentParticipation?.activationMode, agent.ownBinding?.activationMode];
  return {
    description: agent.description?.trim() ?? '',
    participation,
    /**
     * Only for the phone. There, an agent counts as paused if either `agentParticipation` or
     * `ownBinding` says so.
     */
    workMode: participation && (modes.includes('paused') ? 'paused' : participation),
    owner: members.find(
      ({ principalType, id, ownerUserId }) =>
        principalType === 'human' &&
        (id === agent.parentHumanMembershipId || ownerUserId === agent.ownerUserId),
    ),
  } as const;
}
