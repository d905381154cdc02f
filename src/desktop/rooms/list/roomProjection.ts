import { currentOnly } from '@/model/async/currentOnly';
import type { RoomBusEvent } from '@/model/roomEvents';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface ProjectionOptions<Snapshot> {
  /** Whether the account that is read is still the one signed in. */
  isCurrent(): boolean;
  readSnapshot(): Promise<Snapshot>;
  publish(snapshot: Snapshot): void;
  subscribe(listener: (event: RoomBusEvent) => void): () => void;
  onError(error: unknown): void;
}

/**
 * Reads the host's list again after each of its revisions, once for all that came during a read. Only
 * the newest reading is published. Gives the end of that.
 */
export function startDesktopRoomProjection<Snapshot>(
  options: ProjectionOptions<Snapshot>,
): () => void {
  const requests = currentOnly();
  let isNewest = () => false;
  const loop = replicaLoop({
    async pass() {
      const isRequested = isNewest;
      const isWanted = () => isRequested() && !loop.stopped && options.isCurrent();
      try {
        if (!isWanted()) return;
        const snapshot = await options.readSnapshot();
        if (isWanted()) options.publish(snapshot);
      } catch (error) {
        if (isWanted()) options.onError(error);
      }
    },
    onFailure() {},
  });

  function refresh(): void {
    isNewest = requests.begin();
    void loop.request();
  }

  const unsubscribe = options.subscribe(({ event }) => {
    if (event === 'room.replica.updated' || event === 'room.sync.request') refresh();
  });
  refresh();
  return () => {
    unsubscribe();
    loop.stop();
  };
}
