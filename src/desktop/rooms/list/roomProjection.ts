import { rereadLoop } from '@/desktop/bridge/rereadLoop';
import type { RoomBusEvent } from '@/model/room/roomEvents';

interface ProjectionOptions<Snapshot> {
  /** Whether the account whose rooms are read is still signed in. */
  isCurrent(): boolean;
  readSnapshot(): Promise<Snapshot>;
  publish(snapshot: Snapshot): void;
  subscribe(listener: (event: RoomBusEvent) => void): () => void;
  onError(error: unknown): void;
}

/** Reads the host's list of rooms again after each revision. Returns a function that ends this. */
export function startDesktopRoomProjection<Snapshot>(
  options: ProjectionOptions<Snapshot>,
): () => void {
  const { isCurrent, readSnapshot: read, publish: show, onError: fail } = options;
  const readings = rereadLoop({ isCurrent, read, show, fail });
  const unsubscribe = options.subscribe(({ event }) => {
    if (event === 'room.replica.updated' || event === 'room.sync.request') void readings.request();
  });
  void readings.request();
  return () => {
    unsubscribe();
    readings.stop();
  };
}
