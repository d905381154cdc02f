import { OwnerEndedError } from '@/model/async/boundTo';

/** Requests that a sign-out has cut off are no failures, and are not logged. */
export function logFailure(what: string, error: unknown): void {
  if (!(error instanceof OwnerEndedError)) console.warn(`[SyncEngine] ${what}:`, error);
}
