import { personalSyncIdentity } from '@/model/session/sessionSync';
import { echoes } from '@/model/value/echoes';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';

/** A machine's answer to "session.history.sync". */
export interface HistorySyncPage extends Omit<PersonalBodyDelta, 'subscriptionId'> {
  syncId: string;
  /** Where the conversation stands on the machine, whatever the index said. */
  targetRevision: number;
  hasMore: boolean;
}

export function assertSyncPage(
  payload: unknown,
  sessionId: string,
  syncId: string,
  daemonInstallationId: string,
): HistorySyncPage {
  const page = payload as HistorySyncPage;
  const isWellFormed =
    echoes(payload, { sessionId, syncId }) &&
    [page.fromRevision, page.toRevision, page.targetRevision].every(Number.isSafeInteger) &&
    page.fromRevision <= page.toRevision &&
    page.toRevision <= page.targetRevision &&
    page.hasMore === page.toRevision < page.targetRevision &&
    Array.isArray(page.mutations);
  if (!isWellFormed) throw new Error('invalid_history_sync_page');
  if (!echoes(payload, personalSyncIdentity(daemonInstallationId))) {
    throw new Error('invalid_history_sync_identity');
  }
  if (!page.mutations.every((mutation) => echoes(mutation, { subscriptionId: syncId }))) {
    throw new Error('invalid_history_sync_mutation_identity');
  }
  return page;
}

/**
 * Whether a page is stored or passed over. `asked` is the revision after which it was asked for,
 * `cached` where the replica stands now: a stream may have moved it meanwhile.
 *
 * Fails for a page that is of no use while the replica has not moved, because asking again would
 * bring the same page, without end.
 */
export function judgeSyncPage(
  page: HistorySyncPage,
  { asked, cached }: { asked: number; cached: number },
): 'apply' | 'skip' {
  const isEmpty = page.mutations.length === 0;
  if (cached >= page.targetRevision) return 'skip';
  if (cached === page.fromRevision && !isEmpty) return 'apply';
  if (cached !== asked) return 'skip';
  throw new Error(isEmpty ? 'empty_history_sync_page' : 'invalid_history_sync_page');
}
