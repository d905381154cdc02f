import { OwnerEndedError } from '@/model/async/boundTo';

/** What a sign-out has cut off is no failure, and there is much of it. */
export function logFailure(what: string, error: unknown): void {
  if (!(error instanceof OwnerEndedError)) console.warn(`[SyncEngine] ${what}:`, error);
}
