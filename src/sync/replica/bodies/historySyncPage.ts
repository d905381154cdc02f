import { personalSyncIdentity } from '@/model/session/sessionSync';
import { echoes } from '@/model/value/echoes';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';

/** A machine's answer to "session.history.sync". */
export interface HistorySyncPage extends Omit<PersonalBodyDelta, 'subscriptionId'> {
  syncId: string;
  /** The newest revision on the machine. The session's record may have an older one. */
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
 * Whether to store a page or to skip it. `asked` is the revision after which the page was requested.
 * `cached` is the revision that is stored now, which may be newer because of a stream.
 *
 * Throws if the page is useless although the stored revision has not changed. Otherwise the same page would be
 * requested again and again.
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
