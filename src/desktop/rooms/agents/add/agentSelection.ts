import { createStore } from 'zustand/vanilla';
import type { DesktopRoomAgentChoice } from '@/desktop/rooms/agents/desktopRoomAgentPort';
import type { Agent } from '@/model/agent/agent';
import { currentOnly } from '@/model/async/currentOnly';
import type { Room, RoomActivationMode, RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { getAddedRoomAgentIds, selectionHindrance } from '@/rooms/agents/add/selectionRules';
import { getRoomAgentCapacity } from '@/rooms/roomLimits';
import type { AgentAdditionState } from './agentAddition';

interface AgentSelectionState {
  agents: readonly Agent[];
  room: Room | null;
  members: readonly RoomMember[];
  status: 'loading' | 'ready' | 'failed';
  /** In the order of selection. */
  chosen: readonly DesktopRoomAgentChoice[];
}

interface Ports {
  accountId: string;
  isSignedIn(): boolean;
  listAgents(): Promise<Agent[]>;
  getRoom(roomId: string): Promise<{ room: Room }>;
  listMembers(roomId: string): Promise<RoomMember[]>;
  /** An agent joins a room only with a description. */
  onDescriptionMissing(agentId: string): void;
}

/** Which of the account's agents are to join a room, and in which work mode. */
export function createAgentSelection(roomId: string, ports: Ports) {
  const store = createStore<AgentSelectionState>()(() => ({
    ...{ agents: [], room: null, members: [] },
    ...{ status: 'loading', chosen: [] },
  }));
  const { getState, setState } = store;
  const loads = currentOnly(ports.isSignedIn);
  /** Chosen once without the person, who may have thought better of it since. */
  let proposedId = '';

  /** Together with what is already on its way. */
  function derive(addition: AgentAdditionState, state = getState()) {
    const { agents, room, members } = state;
    const isSent = addition.sent.length > 0;
    const completed = addition.result?.completed.map(({ agentIdentityId }) => agentIdentityId);
    const inRoom = getAddedRoomAgentIds(agents, members, roomId, completed);
    const chosen = isSent ? addition.sent : state.chosen;
    const pending = chosen.filter(({ agentIdentityId }) => !inRoom.has(agentIdentityId));
    const capacity = getRoomAgentCapacity({ room, members, currentUserId: ports.accountId });
    const { isOwner, ownAgentCount, limits } = capacity;
    return {
      ...{ inRoom, chosen, pending, capacity },
      isFull: !isOwner && ownAgentCount + pending.length >= limits.maxAgentsPerMember,
      isLocked: isSent || state.status !== 'ready',
    };
  }

  const choose = (id: string, activationMode: RoomActivationMode) =>
    setState(({ chosen }) => ({
      chosen: chosen.some(({ agentIdentityId }) => agentIdentityId === id)
        ? chosen.map((choice) =>
            choice.agentIdentityId === id ? { ...choice, activationMode } : choice,
          )
        : [...chosen, { agentIdentityId: id, activationMode }],
    }));

  /** `createdAgentId`: an agent that was just made for this room. */
  async function load(createdAgentId = ''): Promise<void> {
    const isWanted = loads.begin();
    setState({ status: 'loading' });
    const loaded = await Promise.all([
      ports.listAgents(),
      ports.getRoom(roomId),
      ports.listMembers(roomId),
    ]).catch(() => null);
    if (!isWanted()) return;
    if (!loaded) {
      setState({ status: 'failed' });
      return;
    }
    const [agents, { room }, members] = loaded;
    setState({ agents, room, members, status: 'ready' });
    if (createdAgentId === proposedId || !agents.some(({ id }) => id === createdAgentId)) return;
    proposedId = createdAgentId;
    const isChosen = getState().chosen.some((choice) => choice.agentIdentityId === createdAgentId);
    if (!isChosen) choose(createdAgentId, 'auto_follow');
  }

  return {
    ...readable(store),
    derive,
    load,
    choose,

    toggle(agent: Agent, addition: AgentAdditionState): void {
      const { isLocked, inRoom, pending, capacity } = derive(addition);
      if (isLocked || inRoom.has(agent.id)) return;
      const { chosen } = getState();
      const others = chosen.filter(({ agentIdentityId }) => agentIdentityId !== agent.id);
      if (others.length < chosen.length) {
        setState({ chosen: others });
        return;
      }
      const hindrance = selectionHindrance(agent, capacity, pending.length);
      if (hindrance === 'description') ports.onDescriptionMissing(agent.id);
      else if (!hindrance) choose(agent.id, 'auto_follow');
    },

    focus(createdAgentId: string): () => void {
      void load(createdAgentId);
      return loads.cancel;
    },
  };
}
