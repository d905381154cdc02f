import type { RoomMember } from '@/model/room/room';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';

/** What the others in a room are told about an agent. */
export function agentProfile(agent: RoomMember, members: readonly RoomMember[]) {
  const participation = getRoomMemberParticipation(agent);
  const modes = [agent.agentParticipation?.activationMode, agent.ownBinding?.activationMode];
  return {
    description: agent.description?.trim() ?? '',
    participation,
    /** On the phone, an agent that either of its records calls paused is paused. */
    workMode: participation && (modes.includes('paused') ? 'paused' : participation),
    owner: members.find(
      ({ principalType, id, ownerUserId }) =>
        principalType === 'human' &&
        (id === agent.parentHumanMembershipId || ownerUserId === agent.ownerUserId),
    ),
  } as const;
}
