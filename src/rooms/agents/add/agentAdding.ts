import { createStore } from 'zustand/vanilla';
import type { Agent } from '@/model/agent/agent';
import { currentOnly } from '@/model/async/currentOnly';
import { keepingHeld } from '@/model/read/answers';
import type { Room, RoomActivationMode, RoomMember } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { newAssignmentIntentId } from '@/rooms/agents/managedBinding';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { getRoomAgentCapacity } from '@/rooms/roomLimits';
import { tellsOfRoom } from '@/rooms/tellsOfRoom';
import { RelayConnectionError } from '@/sync/relay/relayManager';
import { bindRoomAgent, isRelayConnected, reconnectRelay } from './bindRoomAgent';
import {
  getAddedRoomAgentIds,
  selectionHindrance,
  submitRoomAgentSelection,
  toggleRoomAgentSelection,
} from './selectionRules';

export interface AgentAddingState {
  agents: Agent[];
  room: Room | null;
  members: RoomMember[];
  loading: boolean;
  error: 'load' | 'connectivity' | 'add' | null;
  selection: readonly string[];
  modes: Readonly<Record<string, RoomActivationMode>>;
  /** The agent that is being added; set from the start of a submit to its end. */
  addingId: string | null;
  /** Added, or found in the room, since the screen opened. */
  addedHere: readonly string[];
  /** Every chosen agent is in the room: the screen leaves. */
  isDone: boolean;
}

interface Screen {
  onLimitReached(limit: number): void;
  /** An agent joins a room only with a description. */
  onDescriptionMissing(agentId: string): void;
}

/** Chooses some of the account's agents, with a work mode for each, and brings them into a room. */
export function createAgentAdding(ports: RoomAgentPorts, roomId: string, screen: Screen) {
  const store = createStore<AgentAddingState>()(() => ({
    ...{ agents: [], room: null, members: [], loading: true, error: null },
    ...{ selection: [], modes: {}, addingId: null, addedHere: [], isDone: false },
  }));
  const { getState, setState } = store;
  const loads = currentOnly();
  /** Kept until the agent is in, so that every retry asks for the same session. */
  const intentIds = new Map<string, string>();
  let createdAgentId = '';
  let end: (() => void) | undefined;
  const isCurrent = () => !!end && ports.isSignedIn();

  function derive({ agents, room, members, selection, addedHere, ...state } = getState()) {
    const added = getAddedRoomAgentIds(agents, members, roomId, addedHere);
    const pending = agents.filter(({ id }) => selection.includes(id) && !added.has(id));
    return {
      added,
      pending,
      capacity: getRoomAgentCapacity({ room, members, currentUserId: ports.accountId }),
      canSubmit: pending.length > 0 && !state.loading && !state.addingId && state.error !== 'load',
      modeOf: (agentId: string) => state.modes[agentId] ?? 'auto_follow',
    };
  }

  async function fetchRoom() {
    const [{ room }, members] = await Promise.all([
      ports.rooms.getRoom(roomId),
      ports.rooms.listMembers(roomId),
    ]);
    return { room, members: keepingHeld(members, getState().members) };
  }

  /** A quiet load changes nothing unless it succeeds. */
  async function load({ quiet = false } = {}): Promise<void> {
    const isNewest = loads.begin();
    if (!quiet) setState({ loading: true, error: null });
    const loaded = await Promise.all([ports.agents.listAgents(), fetchRoom()]).catch(() => null);
    if (!isNewest() || !isCurrent()) return;
    if (loaded) setState({ agents: keepingHeld(loaded[0], getState().agents), ...loaded[1] });
    if (quiet) {
      // The agent whose answer was lost may prove to be in: then there is nothing to try again.
      if (derive().pending.length === 0) setState({ error: null });
      return;
    }
    const { agents, selection } = getState();
    const offersCreated =
      agents.some(({ id }) => id === createdAgentId) && !selection.includes(createdAgentId);
    setState({
      loading: false,
      error: loaded ? null : 'load',
      ...(offersCreated && {
        selection: toggleRoomAgentSelection(selection, createdAgentId, derive().added),
      }),
    });
  }

  async function add({ id }: Agent): Promise<boolean> {
    setState({ addingId: id, error: null });
    const assignmentIntentId = intentIds.get(id) ?? newAssignmentIntentId(roomId, id);
    intentIds.set(id, assignmentIntentId);
    try {
      const fresh = await fetchRoom();
      if (!isCurrent()) return false;
      setState(fresh);
      // Another device may have brought it in, or an attempt whose answer was lost.
      if (!getAddedRoomAgentIds([], fresh.members, roomId).has(id)) {
        const { capacity, modeOf } = derive();
        if (capacity.blockedReason) {
          screen.onLimitReached(capacity.limits.maxAgentsPerMember);
          return false;
        }
        await bindRoomAgent(ports, {
          roomId,
          agentIdentityId: id,
          assignmentIntentId,
          activationMode: modeOf(id),
        });
      }
    } catch (error) {
      const isUnreachable = error instanceof RelayConnectionError || !isRelayConnected(ports);
      if (isCurrent()) setState({ error: isUnreachable ? 'connectivity' : 'add' });
      return false;
    }
    if (!isCurrent()) return false;
    intentIds.delete(id);
    setState(({ addedHere, selection }) => ({
      addedHere: [...addedHere, id],
      selection: selection.filter((selected) => selected !== id),
    }));
    return true;
  }

  return {
    ...readable(store),
    derive,
    reload: () => load(),
    reconnect: () => reconnectRelay(ports),

    /** The screen comes to the front: at first, with an agent just made, or from one's settings. */
    async show(created = ''): Promise<void> {
      const { loading, error, addingId } = getState();
      if (addingId) return;
      const quiet = !loading && error !== 'load' && created === createdAgentId;
      createdAgentId = created;
      await load({ quiet });
    },

    toggle(agent: Agent): void {
      const { selection, modes, addingId } = getState();
      const { added, pending, capacity } = derive();
      if (addingId || added.has(agent.id)) return;
      const isSelected = selection.includes(agent.id);
      const hindrance = isSelected ? null : selectionHindrance(agent, capacity, pending.length);
      if (hindrance === 'description') screen.onDescriptionMissing(agent.id);
      else if (hindrance) screen.onLimitReached(capacity.limits.maxAgentsPerMember);
      else {
        setState({
          selection: toggleRoomAgentSelection(selection, agent.id, added),
          modes: { ...modes, [agent.id]: 'auto_follow' },
          error: null,
        });
      }
    },

    chooseMode(agentId: string, mode: RoomActivationMode): void {
      const { modes, addingId } = getState();
      if (!addingId) setState({ modes: { ...modes, [agentId]: mode }, error: null });
    },

    async submit(): Promise<void> {
      const { canSubmit, pending } = derive();
      if (!canSubmit || !isCurrent()) return;
      loads.cancel();
      const isDone = await submitRoomAgentSelection(pending, add);
      setState({ addingId: null, isDone });
    },

    start(): void {
      let wasConnected = isRelayConnected(ports);
      end = endAll(
        ports.runtime.subscribeConnectivity((snapshot) => {
          const isConnected = snapshot?.phase === 'connected';
          if (isConnected && !wasConnected && getState().error === 'connectivity') {
            setState({ error: null });
          }
          wasConnected = isConnected;
        }),
        subscribeRoomEvents((news) => {
          const { loading, addingId, error } = getState();
          const isAtRest = !loading && !addingId && error !== 'load';
          if (isAtRest && tellsOfRoom(news, roomId)) void load({ quiet: true });
        }),
      );
    },
    stop(): void {
      end?.();
      end = undefined;
    },
  };
}

export type AgentAdding = ReturnType<typeof createAgentAdding>;
