import { startSyncLifecycle } from '@/sync/lifecycle/startSyncLifecycle';
import { startPersonalBodyReplicaSync } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import { startRoomReplicaSync } from '@/sync/replica/rooms/startRoomReplicaSync';

/**
 * Starts everything that keeps the phone current, and gives the function that stops it. Each part
 * follows the sign-in by itself. The lifecycle is first: it clears away the previous account.
 */
export function startSync(): () => void {
  const stops = [startSyncLifecycle(), startPersonalBodyReplicaSync(), startRoomReplicaSync()];
  return () => {
    for (const stop of [...stops].reverse()) stop();
  };
}
