import { checkWaitingAgents } from '@/sync/account/checkWaitingAgents';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { startSyncLifecycle } from '@/sync/lifecycle/startSyncLifecycle';
import { startPersonalBodyReplicaSync } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import { startRoomReplicaSync } from '@/sync/replica/rooms/startRoomReplicaSync';
import type { SyncAudience } from '@/sync/syncAudience';

/**
 * Starts the whole sync, and returns the function that stops it. Each part works only while somebody is
 * signed in. The lifecycle starts first: it removes the data of the previous account and shows the stored
 * lists. The replicas start afterwards, because they keep the database busy.
 */
export function startSync(audience?: SyncAudience): () => void {
  const stops = [startSyncLifecycle(audience)];
  let isStopped = false;

  async function startReplicas(): Promise<void> {
    await getSyncEngine()?.storedListsShown();
    if (isStopped) return;
    stops.push(
      startPersonalBodyReplicaSync(),
      startRoomReplicaSync(audience),
      checkWaitingAgents(),
    );
  }
  void startReplicas();

  return () => {
    isStopped = true;
    for (const stop of [...stops].reverse()) stop();
  };
}
