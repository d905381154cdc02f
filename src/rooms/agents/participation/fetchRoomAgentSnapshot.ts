import { keepingHeld } from '@/model/read/answers';
import type { RoomMember } from '@/model/room/room';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

interface Reading {
  roomId: string;
  agentIdentityId: string;
  /** The agent as it is known already, for when its record cannot be read. */
  held?: RoomMember;
  /** Between the two steps: whether anybody still waits for the answer. */
  isWanted?(): boolean;
}

/** One's own agent in a room. Null: it is not there, or not as its member says. */
export async function fetchRoomAgentSnapshot(
  ports: Pick<RoomAgentPorts, 'accountId' | 'rooms' | 'agents' | 'sessions'>,
  { roomId, agentIdentityId, held, isWanted = () => true }: Reading,
): Promise<RoomAgentSnapshot | null> {
  const [{ room }, listed] = await Promise.all([
    ports.rooms.getRoom(roomId),
    ports.rooms.listMembers(roomId),
  ]);
  const members = keepingHeld(listed, held ? [held] : []);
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
