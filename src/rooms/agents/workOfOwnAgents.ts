import { desktopAgentConversations } from '@/agents/detail/agentRooms';
import { inTime, type OpenWork } from '@/chat/ending/conversationEnd';
import type { ReadList } from '@/model/read/answers';
import type { RoomMember } from '@/model/room/room';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { assertSameAccount } from './assertSameAccount';
import { type AgentInRoom, changeAndEndWork, readWorkInRoom } from './workInRoom';

// When a person leaves or dissolves a room, the work of all their agents there ends. The agents are loaded anew each
// time: the list on the screen may be old, and lack an agent that was added on another device.

type ListMembers = (roomId: string) => Promise<ReadList<RoomMember>>;

/**
 * The members of the room, among them the person's own agents. If the service can't list the members, the person's
 * agents say themselves in which rooms they are. So the person can leave the room all the same.
 */
async function loadAgents(
  roomId: string,
  listMembers: ListMembers,
): Promise<ReadList<AgentInRoom>> {
  const isSignedIn = whileSameAccount();
  const members = await listMembers(roomId).catch(() => null);
  assertSameAccount({ isSignedIn });
  if (members) return members;
  const agents = await agentAccountClient.listAgents();
  assertSameAccount({ isSignedIn });
  const inRoom = agents.flatMap((agent) =>
    desktopAgentConversations(agent, roomId)
      // An agent that was removed from the room goes on with its work.
      .filter(({ room }) => room.status !== 'detached')
      .map(({ id }) => ({ displayAlias: agent.displayName, ownBinding: { kivoSessionId: id } })),
  );
  return Object.assign(inRoom, { dropped: agents.dropped });
}

/** What ends when the person leaves or dissolves the room. Never fails. */
export async function readWorkOfOwnAgents(
  roomId: string,
  listMembers: ListMembers,
): Promise<OpenWork> {
  const agents = await inTime(loadAgents(roomId, listMembers));
  const isKnown = agents && !agents.dropped;
  return isKnown ? readWorkInRoom(agents) : { isRunning: null, schedules: null, workers: null };
}

/** Leaves or dissolves the room with `change`. If the agents can't be loaded, this fails and nothing is changed. */
export const changeAndEndWorkOfOwnAgents = async (
  roomId: string,
  listMembers: ListMembers,
  change: () => Promise<void>,
): Promise<void> => changeAndEndWork(await loadAgents(roomId, listMembers), change);
