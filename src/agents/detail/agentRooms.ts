import type { Agent, AgentSessionLink } from '@/model/agent/agent';

export type AgentRoomSession = Required<AgentSessionLink>;

/** The agent's conversations in rooms, or only in the one that is named. */
export const desktopAgentConversations = (
  { sessions }: Pick<Agent, 'sessions'>,
  roomId?: string,
): AgentRoomSession[] =>
  sessions.flatMap(({ room, ...session }) =>
    room && (!roomId || room.roomId === roomId) ? [{ ...session, room }] : [],
  );

/** The wanted room while it is among them, else the first. */
export const resolveDesktopAgentRoom = (
  roomIds: readonly string[],
  wanted?: string | null,
): string | null => (wanted && roomIds.includes(wanted) ? wanted : (roomIds[0] ?? null));
