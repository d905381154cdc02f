import { createStore } from 'zustand/vanilla';
import { watchAgentChanges } from '@/agents/agentChanges';
import { currentOnly } from '@/model/async/currentOnly';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { fetchRoomAgentSnapshot } from './fetchRoomAgentSnapshot';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

interface LoadedSnapshot {
  /** Outlasts a failure that says nothing about the agent, such as the network's. */
  data: RoomAgentSnapshot | null;
  failed: boolean;
}

/** Where a panel's agent is read, and what tells that it may have changed. */
export interface SnapshotSource {
  isSignedIn(): boolean;
  /** Null: the agent is not in the room, or not as its member says. */
  read(held: RoomAgentSnapshot | null, isWanted: () => boolean): Promise<RoomAgentSnapshot | null>;
  /** Whether what is held may still be true after this failure. */
  isOutlived(failure: unknown): boolean;
  watch(changed: () => void): () => void;
}

/** The phone asks the service for each part. */
export const serviceSnapshots = (
  ports: RoomAgentPorts,
  roomId: string,
  agentIdentityId: string,
): SnapshotSource => ({
  isSignedIn: ports.isSignedIn,
  read: (held, isWanted) =>
    fetchRoomAgentSnapshot(ports, { roomId, agentIdentityId, held: held?.member, isWanted }),
  isOutlived: (error) => !isRefusal(error, 'FORBIDDEN') && !isRefusal(error, 'NOT_FOUND'),
  watch: (changed) =>
    endAll(
      watchAgentChanges(() => changed()),
      subscribeRoomEvents((told) => {
        const isTalk = told.event === 'room.message.created' || told.event === 'room.read.local';
        if (!isTalk && 'roomId' in told && told.roomId === roomId) changed();
      }),
    ),
});

export function createSnapshotLoader(source: SnapshotSource) {
  const store = createStore<LoadedSnapshot>()(() => ({ data: null, failed: false }));
  const loads = currentOnly();
  let newest: Promise<void> | undefined;

  async function load(): Promise<void> {
    const isNewest = loads.begin();
    const isWanted = () => isNewest() && source.isSignedIn();
    // One change is told on several buses at once, and only the last of them need ask.
    await Promise.resolve();
    if (!isWanted()) return;
    try {
      const data = await source.read(store.getState().data, isWanted);
      if (isWanted()) store.setState({ data, failed: !data });
    } catch (error) {
      const isOver = !source.isOutlived(error);
      if (isWanted()) store.setState({ failed: true, ...(isOver && { data: null }) });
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
        source.watch(() => void refresh()),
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
