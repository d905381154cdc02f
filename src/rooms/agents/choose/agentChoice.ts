/*
 * Loads a room's members, keeps the user's own agents in a store for the screen, and reports an
 * agent through a callback if the choice is clear. Each gain of focus runs `load`, which resets
 * the state, waits for the members and then publishes either the agents or a failure.
 */
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import type { RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { selectRoomParticipationAgent } from '@/rooms/workspace/roomAgentScope';

interface AgentChoiceState {
  status: 'loading' | 'ready' | 'failed';
  agents: RoomMember[];
}

interface AgentChoicePorts {
  accountId: string;
  /** Whether `accountId` is still signed in. */
  isSignedIn(): boolean;
  listMembers(roomId: string): Promise<readonly RoomMember[]>;
}

/** Lists the user's agents in a room. Calls `onChosen` if it is clear which agent is meant. */
export function createAgentChoice(
  ports: AgentChoicePorts,
  { roomId, agentIdentityId }: { roomId: string; agentIdentityId: string },
  onChosen: (agent: RoomMember) => void,
) {
  const loading: AgentChoiceState = { status: 'loading', agents: [] };
  const store = createStore<AgentChoiceState>()(() => loading);
  const loads = currentOnly(ports.isSignedIn);

  async function load(): Promise<void> {
    // Asked again after the request, so that an unwanted answer neither overwrites the state nor
    // opens an agent.
    const isWanted = loads.begin();
    store.setState(loading);
    // Null stands for a failure, also for an empty room id. An empty array is a success: the room
    // just has no agents of the user.
    const members = roomId ? await ports.listMembers(roomId).catch(() => null) : null;
    if (!isWanted()) return;
    const agents = ownAgentsOf(members ?? [], ports.accountId).filter((own) => own.agentIdentityId);
    store.setState({ status: members ? 'ready' : 'failed', agents });
    // After a failure `agents` is empty, so there is nothing to choose.
    const meant = selectRoomParticipationAgent(agents, ports.accountId, agentIdentityId);
    if (meant) onChosen(meant);
  }

  return {
    ...readable(store),
    load,

    focus(): () => void {
      void load();
      return loads.cancel;
    },
  };
}
