import { startSyncLifecycle } from '@/sync/lifecycle/startSyncLifecycle';
import { startPersonalBodyReplicaSync } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import { startRoomReplicaSync } from '@/sync/replica/rooms/startRoomReplicaSync';
import type { SyncAudience } from '@/sync/syncAudience';

/**
 * Starts everything that keeps the phone current, and gives the function that stops it. Each part
 * follows the sign-in by itself. The lifecycle is first: it clears away the previous account.
 */
export function startSync(audience?: SyncAudience): () => void {
  const stops = [
    startSyncLifecycle(audience),
    startPersonalBodyReplicaSync(),
    startRoomReplicaSync(audience),
  ];
  return () => {
    for (const stop of [...stops].reverse()) stop();
  };
}
