import type { Database, Statements } from '@/platform/database/types';
import {
  assertAuthorityIdentity,
  assertEntry,
  assertIdentity,
  assertRevision,
  type PersonalBodyDelta,
  type PersonalBodyPage,
  PersonalBodyRevisionError,
  type PersonalBodySnapshot,
  validateBodyDelta,
} from '@/storage/bodies/bodyRevision';
import {
  applyMutations,
  clearWindow,
  deleteBody,
  type PersonalSessionBodyState,
  readBounds,
  readState,
  requireWritableState,
  upsertMessages,
  writeState,
} from '@/storage/bodies/personalSessionBodyRows';
import { publishSessionIndexIfBodyReady } from '@/storage/bodies/personalSessionBodySchema';
import { withWriteTransaction } from '@/storage/database/database';

/** Whether the machine has messages before the first one that is stored on the phone. */
const stillHasOlder = (source: PersonalBodySnapshot, firstCachedSeq: number | null): boolean =>
  source.hasOlder &&
  (firstCachedSeq === null ||
    source.firstAvailableSeq === null ||
    firstCachedSeq > source.firstAvailableSeq);

/**
 * Stores how much of the conversation the phone has. If the conversation has reached the revision in the
 * session's record, lists show the session from now on.
 */
async function markSynced(
  statements: Statements,
  reached: Omit<PersonalSessionBodyState, 'lastSyncedAt' | 'lastAccessedAt' | 'deleted'>,
): Promise<PersonalSessionBodyState> {
  const now = new Date().toISOString();
  const state = { ...reached, lastSyncedAt: now, lastAccessedAt: now, deleted: false };
  await writeState(statements, state);
  await publishSessionIndexIfBodyReady(statements, state.sessionId);
  return state;
}

/**
 * Stores the messages that a machine sends. A snapshot, page or delta that does not fit the stored revision
 * is refused as a whole.
 */
export function createBodyUpdates(
  provider: () => Promise<Database>,
  notify: (state: PersonalSessionBodyState) => void,
) {
  const changeAndNotify = async (
    operation: (statements: Statements) => Promise<PersonalSessionBodyState>,
  ) => {
    const state = await withWriteTransaction(await provider(), operation);
    notify(state);
    return state;
  };

  return {
    /**
     * Refuses a snapshot that is older than the stored revision, unless the caller names the stored revision
     * in `replaceCachedRevision`.
     */
    async applySnapshot(
      accountId: string,
      snapshot: PersonalBodySnapshot,
      options: { replaceCachedRevision?: number } = {},
    ): Promise<PersonalSessionBodyState> {
      const { sessionId, snapshotRevision, messages } = snapshot;
      assertIdentity(accountId, sessionId);
      assertAuthorityIdentity(snapshot);
      assertRevision(snapshotRevision, 'snapshotRevision');
      // Skips a snapshot if the phone already has the whole conversation up to its revision.
      const before = await readState(await provider(), accountId, sessionId);
      if (
        before &&
        !before.deleted &&
        !before.hasOlder &&
        before.cachedBodyRevision === snapshotRevision
      ) {
        return before;
      }

      return changeAndNotify(async (statements) => {
        const state = await requireWritableState(statements, accountId, sessionId);
        if (state && snapshotRevision < state.cachedBodyRevision) {
          if (options.replaceCachedRevision !== state.cachedBodyRevision) {
            throw new PersonalBodyRevisionError(
              'stale_snapshot',
              'snapshot is older than local cache',
            );
          }
          await deleteBody(statements, accountId, sessionId);
        }
        for (const entry of messages) {
          assertEntry(entry, sessionId);
          assertRevision(entry.revision, 'message revision');
          if (entry.revision > snapshotRevision) {
            throw new PersonalBodyRevisionError(
              'invalid_payload',
              'message exceeds snapshot revision',
            );
          }
        }
        await clearWindow(statements, accountId, snapshot);
        await upsertMessages(statements, accountId, sessionId, messages);
        const bounds = await readBounds(statements, accountId, sessionId);
        return markSynced(statements, {
          accountId,
          sessionId,
          cachedBodyRevision: snapshotRevision,
          ...bounds,
          hasOlder: stillHasOlder(snapshot, bounds.firstCachedSeq),
          deletionRevision: state?.deletionRevision ?? 0,
        });
      });
    },

    /** Adds the messages of a page, which are older than those of the latest snapshot. */
    async applyPage(accountId: string, page: PersonalBodyPage): Promise<PersonalSessionBodyState> {
      const { sessionId, snapshotRevision, messages } = page;
      assertIdentity(accountId, sessionId);
      assertAuthorityIdentity(page);
      return changeAndNotify(async (statements) => {
        const state = await requireWritableState(statements, accountId, sessionId);
        if (!state || snapshotRevision > state.cachedBodyRevision) {
          throw new PersonalBodyRevisionError('revision_gap', 'page has no matching open snapshot');
        }
        if (messages.length > 0 && page.firstAvailableSeq === null) {
          throw new PersonalBodyRevisionError('invalid_payload', 'page sequence is missing');
        }
        if (messages.some((entry) => entry.revision > snapshotRevision)) {
          throw new PersonalBodyRevisionError(
            'invalid_payload',
            'page message exceeds snapshot revision',
          );
        }
        await upsertMessages(statements, accountId, sessionId, messages);
        const bounds = await readBounds(statements, accountId, sessionId);
        const next: PersonalSessionBodyState = {
          ...state,
          ...bounds,
          hasOlder: stillHasOlder(page, bounds.firstCachedSeq),
          lastAccessedAt: new Date().toISOString(),
        };
        await writeState(statements, next);
        return next;
      });
    },

    async applyDelta(
      accountId: string,
      delta: PersonalBodyDelta,
    ): Promise<PersonalSessionBodyState> {
      const { sessionId } = delta;
      assertIdentity(accountId, sessionId);
      assertAuthorityIdentity(delta);
      return changeAndNotify(async (statements) => {
        const state = await requireWritableState(statements, accountId, sessionId);
        validateBodyDelta(state?.cachedBodyRevision ?? 0, delta);
        await applyMutations(statements, accountId, delta);
        return markSynced(statements, {
          accountId,
          sessionId,
          cachedBodyRevision: delta.toRevision,
          ...(await readBounds(statements, accountId, sessionId)),
          hasOlder: state?.hasOlder ?? false,
          deletionRevision: state?.deletionRevision ?? 0,
        });
      });
    },

    /**
     * Sets the stored revision to 0, so that the conversation is fetched again from its beginning.
     * The stored messages stay until the machine's messages replace them one by one.
     */
    async rewind(accountId: string, sessionId: string): Promise<void> {
      await withWriteTransaction(await provider(), async (statements) => {
        const state = await requireWritableState(statements, accountId, sessionId);
        if (state) await writeState(statements, { ...state, cachedBodyRevision: 0 });
      });
    },
  };
}
