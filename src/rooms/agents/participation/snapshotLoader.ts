import { createStore } from 'zustand/vanilla';
import { watchAgentChanges } from '@/agents/agentChanges';
import { isRefusal } from '@/model/apiErrorStatus';
import { currentOnly } from '@/model/async/currentOnly';
import { keepingHeld } from '@/model/read/answers';
import { subscribeRoomEvents } from '@/model/roomEvents';
import { readable } from '@/model/screenModel';
import { endAll } from '@/model/whenever';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

export interface LoadedSnapshot {
  /** Outlasts a failure that says nothing about the agent, such as the network's. */
  data: RoomAgentSnapshot | null;
  failed: boolean;
}

export function createSnapshotLoader(ports: RoomAgentPorts, roomId: string, agentId: string) {
  const store = createStore<LoadedSnapshot>()(() => ({ data: null, failed: false }));
  const loads = currentOnly();
  let newest: Promise<void> | undefined;

  /** Null: the agent is not in the room, or not as its member says. */
  async function fetchSnapshot(isWanted: () => boolean): Promise<RoomAgentSnapshot | null> {
    const [{ room }, listed] = await Promise.all([
      ports.rooms.getRoom(roomId),
      ports.rooms.listMembers(roomId),
    ]);
    const { data } = store.getState();
    const member = ownAgentsOf(
      keepingHeld(listed, data ? [data.member] : []),
      ports.accountId,
    ).find(({ agentIdentityId }) => agentIdentityId === agentId);
    const sessionId = member?.ownBinding?.kivoSessionId;
    if (!sessionId || !isWanted()) return null;
    const [agent, session, binding] = await Promise.all([
      ports.agents.getAgent(agentId),
      ports.sessions.getSession(sessionId),
      ports.rooms.getSessionBinding(sessionId),
    ]);
    const belongTogether =
      binding?.room.id === roomId &&
      session.id === sessionId &&
      session.agentIdentityId === agentId;
    return belongTogether ? { room, member, agent, session, binding } : null;
  }

  async function load(): Promise<void> {
    const isNewest = loads.begin();
    const isWanted = () => isNewest() && ports.isSignedIn();
    // One change is told on several buses at once, and only the last of them need ask.
    await Promise.resolve();
    if (!isWanted()) return;
    try {
      const data = await fetchSnapshot(isWanted);
      if (isWanted()) store.setState({ data, failed: !data });
    } catch (error) {
      const isGone = isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'NOT_FOUND');
      if (isWanted()) store.setState({ failed: true, ...(isGone && { data: null }) });
    }
  }

  /** Never fails. Where a newer load takes its place, it ends with that one. */
  async function refresh(): Promise<void> {
    newest = load();
    for (let awaited: typeof newest | undefined; awaited !== newest; ) {
      awaited = newest;
      await awaited;
    }
  }

  return {
    ...readable(store),
    refresh,

    focus(): () => void {
      void refresh();
      return endAll(
        loads.cancel,
        watchAgentChanges(() => void refresh()),
        subscribeRoomEvents((told) => {
          const isTalk = told.event === 'room.message.created' || told.event === 'room.read.local';
          if (!isTalk && 'roomId' in told && told.roomId === roomId) void refresh();
        }),
      );
    },
  };
}

/** What a model that acts on the loaded agent knows of the panel around it. */
export interface Panel {
  loader: ReturnType<typeof createSnapshotLoader>;
  /** The panel is shown, and its account signed in. */
  isCurrent(): boolean;
  canManage(): boolean;
}
