import { OwnerEndedError } from '@/model/async/boundTo';

export type PersonalBodyReplicaStage =
  | 'reconcile'
  | 'session_sync'
  | 'stream_event'
  | 'stream_subscribe'
  | 'stream_unsubscribe'
  | 'visible_sync';

/** The error's text stays out of the log: it may quote what the person or the agent wrote. */
export function reportPersonalBodyReplicaFailure(
  stage: PersonalBodyReplicaStage,
  { sessionId, machineId, error }: { sessionId?: string; machineId?: string; error?: unknown } = {},
): void {
  if (error instanceof OwnerEndedError) return;
  const errorType = error instanceof Error ? error.name : typeof error;
  console.warn('[PersonalBodyReplica] operation failed', {
    stage,
    sessionId,
    machineId,
    errorType,
  });
}
