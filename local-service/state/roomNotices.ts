import type { RoomActivationMode, RoomMember } from '@/model/room/room';

const JOINED_AS: Record<RoomActivationMode, string> = {
  auto_follow: 'and will automatically follow group messages',
  mention_only: 'and will respond only when mentioned',
  paused: 'with work paused',
};

const MODE: Record<RoomActivationMode, string> = {
  auto_follow: 'automatically follow group messages',
  mention_only: 'respond only when mentioned',
  paused: 'paused',
};

/** The texts of system messages. Clients know these exact texts and translate them. */
export const notices = {
  joined: ({ displayAlias }: RoomMember) => `${displayAlias} joined the Room.`,
  left: ({ displayAlias }: RoomMember) => `${displayAlias} left the Room.`,
  removed: ({ displayAlias }: RoomMember) => `${displayAlias} was removed from the Room.`,
  renamed: ({ displayAlias }: RoomMember, name: string) =>
    `${displayAlias} changed the group chat name to “${name}”.`,
  settingsChanged: ({ displayAlias }: RoomMember) => `${displayAlias} updated the space settings.`,
  agentJoined: ({ displayAlias }: RoomMember, mode: RoomActivationMode) =>
    `${displayAlias} joined the Room ${JOINED_AS[mode]}.`,
  modeChanged: ({ displayAlias }: RoomMember, mode: RoomActivationMode) =>
    `${displayAlias} changed work mode to ${MODE[mode]}.`,
};
