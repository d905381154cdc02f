import { OwnerEndedError } from '@/model/async/boundTo';

export type PersonalBodyReplicaStage =
  | 'reconcile'
  | 'session_sync'
  | 'stream_event'
  | 'stream_subscribe'
  | 'stream_unsubscribe'
  | 'visible_sync';

/** Does not log the error's text, because it may contain parts of the conversation. */
export function reportPersonalBodyReplicaFailure(
  stage: PersonalBodyReplicaStage,
  { sessionId, machineId, error }: { sessionId?: string; machineId?: string; error?: unknown } = {},
): void {
  // Work that was interrupted by the sign-out has not failed.
  if (error instanceof OwnerEndedError) return;
  const errorType = error instanceof Error ? error.name : typeof error;
  console.warn('[PersonalBodyReplica] operation failed', {
    stage,
    sessionId,
    machineId,
    errorType,
  });
}
