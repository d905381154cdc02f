import type { Agent, AgentSessionLink } from '@/model/agent/agent';

export type AgentRoomSession = Required<AgentSessionLink>;

/** The agent's sessions in all rooms, or only in the given room. */
export const desktopAgentConversations = (
  { sessions }: Pick<Agent, 'sessions'>,
  roomId?: string,
): AgentRoomSession[] =>
  sessions.flatMap(({ room, ...session }) =>
    room && (!roomId || room.roomId === roomId) ? [{ ...session, room }] : [],
  );

/** The wanted room if the agent takes part in it, otherwise the agent's first room. */
export const resolveDesktopAgentRoom = (
  roomIds: readonly string[],
  wanted?: string | null,
): string | null => (wanted && roomIds.includes(wanted) ? wanted : (roomIds[0] ?? null));
