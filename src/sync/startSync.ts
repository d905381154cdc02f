import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { startSyncLifecycle } from '@/sync/lifecycle/startSyncLifecycle';
import { startPersonalBodyReplicaSync } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import { startRoomReplicaSync } from '@/sync/replica/rooms/startRoomReplicaSync';
import type { SyncAudience } from '@/sync/syncAudience';

/**
 * Starts everything that keeps the phone current, and returns the function that stops it. Each part
 * follows the sign-in by itself. The lifecycle starts first: it removes the data of the previous account,
 * and shows the stored lists before the replicas keep the database busy.
 */
export function startSync(audience?: SyncAudience): () => void {
  const stops = [startSyncLifecycle(audience)];
  let isStopped = false;

  async function startReplicas(): Promise<void> {
    await getSyncEngine()?.storedIsShown();
    if (!isStopped) stops.push(startPersonalBodyReplicaSync(), startRoomReplicaSync(audience));
  }
  void startReplicas();

  return () => {
    isStopped = true;
    for (const stop of [...stops].reverse()) stop();
  };
}
