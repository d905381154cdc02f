import { createStore } from 'zustand/vanilla';
import type { Agent } from '@/model/agent/agent';
import type { RoomActivationMode } from '@/model/room/room';
import { readable, type ScreenModel } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { newAssignmentIntentId } from '@/rooms/agents/managedBinding';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { RelayConnectionError } from '@/sync/relay/relayManager';
import {
  type AgentSelectionState,
  createAgentSelection,
  type RoomAgentChoice,
} from './agentSelection';
import { bindRoomAgent, isRelayConnected, onRelayReturn, reconnectRelay } from './bindRoomAgent';
import { submitRoomAgentSelection } from './selectionRules';

export interface AgentAddingState {
  error: 'connectivity' | 'add' | null;
  /** The agent that is being added; set from the start of a submit to its end. */
  addingId: string | null;
  /** Added, or found in the room, since the screen opened. */
  addedIds: readonly string[];
  /** Every chosen agent is in the room: the screen leaves. */
  isDone: boolean;
}

interface Screen {
  onLimitReached(limit: number): void;
  onDescriptionMissing(agentId: string): void;
}

/** Brings the chosen agents into a room, one after the other, each with a session of its own. */
export function createAgentAdding(ports: RoomAgentPorts, roomId: string, screen: Screen) {
  const store = createStore<AgentAddingState>()(() => ({
    error: null,
    addingId: null,
    addedIds: [],
    isDone: false,
  }));
  const { getState, setState } = store;
  const { accountId, isSignedIn, agents, rooms } = ports;
  const selection = createAgentSelection(roomId, {
    accountId,
    isSignedIn,
    listAgents: agents.listAgents,
    getRoom: rooms.getRoom,
    listMembers: rooms.listMembers,
    ...screen,
  });
  /** Kept until the agent is in, so that every retry asks for the same session. */
  const intentIds = new Map<string, string>();
  let createdAgentId = '';
  let end: (() => void) | undefined;
  const isCurrent = () => !!end && isSignedIn();

  /** Agents are added in the order of their list. */
  function derive({ addingId, addedIds } = getState(), selecting = selection.getState()) {
    const { pending: chosen, isLocked, ...selected } = selection.derive({ addedIds }, selecting);
    const pending = selecting.agents.flatMap(
      ({ id }) => chosen.find((agent) => agent.agentIdentityId === id) ?? [],
    );
    const canSubmit = pending.length > 0 && !isLocked && !addingId;
    return { ...selected, pending, canSubmit };
  }

  async function reload(): Promise<void> {
    setState({ error: null });
    await selection.load(createdAgentId);
  }

  async function reloadQuietly(): Promise<void> {
    await selection.load(createdAgentId, { quiet: true });
    // Where the agent proves to be in, or the person to be out, there is nothing to try again.
    const { pending, mayAdd } = derive();
    if (pending.length === 0 || !mayAdd) setState({ error: null });
  }

  async function add(agent: RoomAgentChoice): Promise<boolean> {
    const id = agent.agentIdentityId;
    setState({ addingId: id, error: null });
    const assignmentIntentId = intentIds.get(id) ?? newAssignmentIntentId(roomId, id);
    intentIds.set(id, assignmentIntentId);
    try {
      await selection.reloadRoom();
      if (!isCurrent()) return false;
      const { inRoom, capacity, mayAdd } = derive();
      // Removed from the room meanwhile, as the screen now tells.
      if (!mayAdd) return false;
      // Another device may have brought it in, or an attempt whose answer was lost.
      if (!inRoom.has(id)) {
        if (capacity.blockedReason) {
          screen.onLimitReached(capacity.limits.maxAgentsPerMember);
          return false;
        }
        await bindRoomAgent(ports, { roomId, ...agent, assignmentIntentId });
      }
    } catch (error) {
      const isUnreachable = error instanceof RelayConnectionError || !isRelayConnected(ports);
      if (isCurrent()) setState({ error: isUnreachable ? 'connectivity' : 'add' });
      return false;
    }
    if (!isCurrent()) return false;
    intentIds.delete(id);
    setState(({ addedIds }) => ({ addedIds: [...addedIds, id] }));
    return true;
  }

  /** Nothing is chosen while agents are added. A change makes the next attempt another one. */
  function change(choose: () => void): void {
    if (getState().addingId) return;
    const before = selection.getState();
    choose();
    if (selection.getState() !== before) setState({ error: null });
  }

  return {
    ...readable(store),
    selection: selection as ScreenModel<AgentSelectionState>,
    derive,
    reload,
    reconnect: () => reconnectRelay(ports),

    /** The screen comes to the front: at first, with an agent just made, or from one's settings. */
    async show(created = ''): Promise<void> {
      if (getState().addingId) return;
      const isKnown = selection.getState().status === 'ready' && created === createdAgentId;
      createdAgentId = created;
      await (isKnown ? reloadQuietly() : reload());
    },

    toggle: (agent: Agent): void => change(() => selection.toggle(agent, getState())),

    chooseMode: (agentId: string, mode: RoomActivationMode): void =>
      change(() => selection.chooseMode(agentId, mode)),

    async submit(): Promise<void> {
      const { canSubmit, pending } = derive();
      if (!canSubmit || !isCurrent()) return;
      selection.cancelLoad();
      const isDone = await submitRoomAgentSelection(pending, add);
      setState({ addingId: null, isDone });
      // While agents were being added, news of the room was ignored.
      if (!isDone && isCurrent()) await reloadQuietly();
    },

    start(): void {
      end = endAll(
        selection.cancelLoad,
        onRelayReturn(ports, () => {
          if (getState().error === 'connectivity') setState({ error: null });
        }),
        selection.followRoom(() => {
          if (!getState().addingId) void reloadQuietly();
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
