import { OwnerEndedError } from '@/model/async/boundTo';

/** Logs a failure, unless it was caused by a sign-out. */
export function logFailure(what: string, error: unknown): void {
  if (!(error instanceof OwnerEndedError)) console.warn(`[SyncEngine] ${what}:`, error);
}
