/*
 * Keeps the rules for work modes that the picker and the saving code share: which modes exist, who
 * may change one, and how a saved mode gets into a member.
 */
import type { RoomActivationMode, RoomMember, RoomOwnBinding } from '@/model/room/room';
import {
  getRoomAgentStatusPresentation,
  isBound,
  isOwnRoomAgent,
  roomActivationModeToParticipation,
} from '@/rooms/roomMemberRules';

export const ROOM_ACTIVATION_MODES: readonly RoomActivationMode[] = [
  'auto_follow',
  'mention_only',
  'paused',
];

export const workModeIcon = (mode: RoomActivationMode) =>
  getRoomAgentStatusPresentation(roomActivationModeToParticipation(mode)).icon;

/**
 * Accepts a missing member, so the result of a find can be passed in unchecked.
 */
export const canChangeRoomAgentMode = (
  member: RoomMember | null | undefined,
  currentUserId: string,
): boolean => !!member && isOwnRoomAgent(member, currentUserId) && isBound(member.ownBinding);

/** The member with its new work mode. `patch`: the fields of the binding that have changed. */
export function applyRoomAgentMode(
  member: RoomMember,
  patch: Partial<RoomOwnBinding> & Pick<RoomOwnBinding, 'activationMode'>,
): RoomMember {
  // The mode is stored in two places and both must change together. The participation takes the
  // mode alone, the binding the whole patch; a part that is missing stays missing, and the member
  // passed in isn't modified.
  const { agentParticipation, ownBinding } = member;
  const { activationMode } = patch;
  return {
    ...member,
    ...(agentParticipation && { agentParticipation: { ...agentParticipation, activationMode } }),
    ...(ownBinding && { ownBinding: { ...ownBinding, ...patch } }),
  };
}
