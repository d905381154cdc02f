import { withKnownRecords } from '@/model/read/answers';
import type { RoomMember } from '@/model/room/room';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

interface Options {
  roomId: string;
  agentIdentityId: string;
  /** The agent's known member record, used if the new one can't be parsed. */
  held?: RoomMember;
  /** Returns false if the result is no longer needed. Then only the first half of the requests is sent. */
  isWanted?(): boolean;
}

/**
 * Loads everything about the user's own agent in a room. Null if the agent is not in the room, or
 * if member, session and binding don't match.
 */
export async function fetchRoomAgentSnapshot(
  ports: Pick<RoomAgentPorts, 'accountId' | 'rooms' | 'agents' | 'sessions'>,
  { roomId, agentIdentityId, held, isWanted = () => true }: Options,
): Promise<RoomAgentSnapshot | null> {
  const [{ room }, listed] = await Promise.all([
    ports.rooms.getRoom(roomId),
    ports.rooms.listMembers(roomId),
  ]);
  const members = withKnownRecords(listed, held ? [held] : []);
  const member = ownAgentsOf(members, ports.accountId).find(
    (own) => own.agentIdentityId === agentIdentityId,
  );
  const sessionId = member?.ownBinding?.kivoSessionId;
  if (!sessionId || !isWanted()) return null;
  const [agent, session, binding] = await Promise.all([
    ports.agents.getAgent(agentIdentityId),
    ports.sessions.getSession(sessionId),
    ports.rooms.getSessionBinding(sessionId),
  ]);
  const belongTogether =
    binding?.room.id === roomId &&
    session.id === sessionId &&
    session.agentIdentityId === agentIdentityId;
  return belongTogether ? { room, member, agent, session, binding } : null;
}
