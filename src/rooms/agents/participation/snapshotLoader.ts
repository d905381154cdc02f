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
  /** Kept after a failure that says nothing about the agent, such as a network error. */
  data: RoomAgentSnapshot | null;
  failed: boolean;
}

/** How a panel loads its agent, and which events report that the agent may have changed. */
export interface SnapshotSource {
  isSignedIn(): boolean;
  /** Resolves to null if the agent is not in the room, or if its records don't match. */
  read(held: RoomAgentSnapshot | null, isWanted: () => boolean): Promise<RoomAgentSnapshot | null>;
  /** Whether the loaded data stays on the screen after this failure. */
  keepsData(failure: unknown): boolean;
  watch(changed: () => void): () => void;
}

export const serviceSnapshots = (
  ports: RoomAgentPorts,
  roomId: string,
  agentIdentityId: string,
): SnapshotSource => ({
  isSignedIn: ports.isSignedIn,
  read: (held, isWanted) =>
    fetchRoomAgentSnapshot(ports, { roomId, agentIdentityId, held: held?.member, isWanted }),
  keepsData: (error) => !isRefusal(error, 'FORBIDDEN') && !isRefusal(error, 'NOT_FOUND'),
  watch: (changed) =>
    endAll(
      watchAgentChanges(() => changed()),
      subscribeRoomEvents((news) => {
        const isAboutMessages =
          news.event === 'room.message.created' || news.event === 'room.read.local';
        if (!isAboutMessages && 'roomId' in news && news.roomId === roomId) changed();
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
    // A change can cause several events at once. After this short wait, only the last event starts
    // a load.
    await Promise.resolve();
    if (!isWanted()) return;
    try {
      const data = await source.read(store.getState().data, isWanted);
      if (isWanted()) store.setState({ data, failed: !data });
    } catch (error) {
      const isOver = !source.keepsData(error);
      if (isWanted()) store.setState({ failed: true, ...(isOver && { data: null }) });
    }
  }

  /** Never rejects. If a newer load starts meanwhile, `refresh` waits for the newer one. */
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

/** What the models for the work mode and the actions need from the panel. */
export interface Panel {
  loader: ReturnType<typeof createSnapshotLoader>;
  /** Whether the panel is open and its account is still signed in. */
  isCurrent(): boolean;
  isSignedIn(): boolean;
  canManage(): boolean;
}
