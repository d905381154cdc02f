import type { Database, SqlValue, Statements } from '@/platform/database/types';
import {
  assertAuthorityIdentity,
  assertEntry,
  assertIdentity,
  assertPositive,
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
  type MessageRow,
  messageFromRow,
  type PersonalSessionBodyState,
  type PersonalSessionMessage,
  readBounds,
  readState,
  requireWritableState,
  SELECT_MESSAGES,
  SELECT_STATE,
  type StateRow,
  stateFromRow,
  upsertMessages,
  writeState,
} from '@/storage/bodies/personalSessionBodyRows';
import { publishSessionIndexIfBodyReady } from '@/storage/bodies/personalSessionBodySchema';
import { getDb, withWriteTransaction } from '@/storage/database/database';

const BODY_TABLES = [
  'personal_session_messages',
  'personal_session_message_tombstones',
  'personal_session_body_state',
  'personal_session_published_index',
];

type StateListener = (state: PersonalSessionBodyState) => void;

/** The machine may say that there is more while the phone already holds the oldest it has. */
const stillHasOlder = (source: PersonalBodySnapshot, firstCachedSeq: number | null): boolean =>
  source.hasOlder &&
  (firstCachedSeq === null ||
    source.firstAvailableSeq === null ||
    firstCachedSeq > source.firstAvailableSeq);

/** Notes how far the conversation is here now, and lets the lists show it if that is all of it. */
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
 * The phone's replica of conversations, which live on the machines that run them.
 *
 *     no row ── delta from 0, snapshot ──▶ live ── next delta, newer snapshot ──▶ live
 *     live, no row ── markDeleted ──▶ deleted: takes no data
 *     deleted ── restoreSession, not older than the deletion ──▶ live at revision 0, empty
 */
export function createPersonalSessionBodyStore(provider: () => Promise<Database>) {
  const listeners = new Map<string, Set<StateListener>>();
  const listenerKey = (accountId: string, sessionId: string) => `${accountId}\0${sessionId}`;

  const notify = (state: PersonalSessionBodyState) => {
    const key = listenerKey(state.accountId, state.sessionId);
    for (const listener of [...(listeners.get(key) ?? [])]) listener(state);
  };
  const change = async <Result>(operation: (statements: Statements) => Promise<Result>) =>
    withWriteTransaction(await provider(), operation);
  const changeAndNotify = async (
    operation: (statements: Statements) => Promise<PersonalSessionBodyState>,
  ) => {
    const state = await change(operation);
    notify(state);
    return state;
  };

  return {
    async getState(accountId: string, sessionId: string): Promise<PersonalSessionBodyState | null> {
      assertIdentity(accountId, sessionId);
      return readState(await provider(), accountId, sessionId);
    },

    /** Deleted conversations included. */
    async getStates(
      accountId: string,
      sessionIds?: readonly string[],
    ): Promise<PersonalSessionBodyState[]> {
      if (!accountId) return [];
      const chosen = sessionIds ? 'AND sessionId IN (SELECT value FROM json_each(?))' : '';
      const rows = await (await provider()).all<StateRow>(
        `${SELECT_STATE} WHERE accountId = ? ${chosen}`,
        sessionIds ? [accountId, JSON.stringify(sessionIds)] : [accountId],
      );
      return rows.map(stateFromRow);
    },

    /** The newest messages within the bounds, in ascending sequence. */
    async getMessages(
      accountId: string,
      sessionId: string,
      options: { messageIds?: readonly string[]; beforeSequence?: number; limit?: number } = {},
    ): Promise<PersonalSessionMessage[]> {
      const { messageIds, beforeSequence, limit } = options;
      assertIdentity(accountId, sessionId);
      if (limit !== undefined) assertPositive(limit, 'limit');
      if (messageIds?.length === 0) return [];
      let query = SELECT_MESSAGES;
      const parameters: SqlValue[] = [accountId, sessionId];
      if (messageIds) {
        query += ' AND messageId IN (SELECT value FROM json_each(?))';
        parameters.push(JSON.stringify(messageIds));
      }
      if (beforeSequence !== undefined) {
        query += ' AND sequence < ?';
        parameters.push(beforeSequence);
      }
      // The plus keeps SQLite from walking the conversation in order just to find a few ids.
      const order = messageIds ? '+sequence' : 'sequence';
      const rows = await (await provider()).all<MessageRow>(
        `${query} ORDER BY ${order} DESC LIMIT ?`,
        [...parameters, limit ?? -1],
      );
      return rows.reverse().map(messageFromRow);
    },

    /**
     * The newest turns, each from a user message to the next. With fewer turns than asked for,
     * everything that is here, whatever came before the first user message included.
     */
    async getMessagesByUserTurns(
      accountId: string,
      sessionId: string,
      { turnLimit, beforeSequence }: { turnLimit: number; beforeSequence?: number },
    ): Promise<PersonalSessionMessage[]> {
      assertIdentity(accountId, sessionId);
      assertPositive(turnLimit, 'turnLimit');
      if (beforeSequence !== undefined) assertPositive(beforeSequence, 'beforeSequence');
      const end = beforeSequence ?? Number.MAX_SAFE_INTEGER;
      const rows = await (await provider()).all<MessageRow>(
        `${SELECT_MESSAGES} AND sequence < ? AND sequence >= coalesce((
           SELECT sequence FROM personal_session_messages
           WHERE accountId = ? AND sessionId = ? AND role = 'user' AND sequence < ?
           ORDER BY sequence DESC LIMIT 1 OFFSET ?
         ), 0)
         ORDER BY sequence`,
        [accountId, sessionId, end, accountId, sessionId, end, turnLimit - 1],
      );
      return rows.map(messageFromRow);
    },

    /** `replaceCachedRevision` names the newer revision that an older snapshot may replace. */
    async applySnapshot(
      accountId: string,
      snapshot: PersonalBodySnapshot,
      options: { replaceCachedRevision?: number } = {},
    ): Promise<PersonalSessionBodyState> {
      const { sessionId, snapshotRevision, messages } = snapshot;
      assertIdentity(accountId, sessionId);
      assertAuthorityIdentity(snapshot);
      assertRevision(snapshotRevision, 'snapshotRevision');
      const held = await readState(await provider(), accountId, sessionId);
      if (held && !held.deleted && !held.hasOlder && held.cachedBodyRevision === snapshotRevision) {
        return held;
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

    /** Adds older messages to the snapshot that was applied before. */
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

    /** The messages stay, and take the machine's values as the conversation is fetched again. */
    async rewind(accountId: string, sessionId: string): Promise<void> {
      await change(async (statements) => {
        const state = await requireWritableState(statements, accountId, sessionId);
        if (state) await writeState(statements, { ...state, cachedBodyRevision: 0 });
      });
    },

    /** Empties a deleted conversation so that it can be fetched again from its beginning. */
    async restoreSession(
      accountId: string,
      sessionId: string,
      deletionRevision: number,
    ): Promise<void> {
      assertIdentity(accountId, sessionId);
      assertRevision(deletionRevision, 'deletionRevision');
      const restored = await change(async (statements) => {
        const state = await readState(statements, accountId, sessionId);
        if (!state?.deleted) return null;
        if (deletionRevision < state.deletionRevision) {
          throw new PersonalBodyRevisionError(
            'session_deleted',
            'session restoration is older than the local deletion',
          );
        }
        const next: PersonalSessionBodyState = {
          accountId,
          sessionId,
          cachedBodyRevision: 0,
          firstCachedSeq: null,
          lastCachedSeq: null,
          hasOlder: false,
          lastSyncedAt: null,
          lastAccessedAt: new Date().toISOString(),
          deletionRevision,
          deleted: false,
        };
        await writeState(statements, next);
        return next;
      });
      if (restored) notify(restored);
    },

    /** Does nothing when the session has been restored since. */
    async markDeleted(
      accountId: string,
      sessionId: string,
      deletionRevision: number,
    ): Promise<void> {
      assertIdentity(accountId, sessionId);
      assertRevision(deletionRevision, 'deletionRevision');
      await change(async (statements) => {
        const state = await readState(statements, accountId, sessionId);
        if (state && state.deletionRevision > deletionRevision) return;
        await deleteBody(statements, accountId, sessionId);
        await writeState(statements, {
          accountId,
          sessionId,
          cachedBodyRevision: state?.cachedBodyRevision ?? 0,
          firstCachedSeq: null,
          lastCachedSeq: null,
          hasOlder: false,
          lastSyncedAt: state?.lastSyncedAt ?? null,
          lastAccessedAt: new Date().toISOString(),
          deletionRevision,
          deleted: true,
        });
        await statements.run(
          'DELETE FROM personal_session_published_index WHERE accountId = ? AND sessionId = ?',
          [accountId, sessionId],
        );
      });
    },

    /** Forgets what is here without a mark: the conversations may be fetched again. */
    async removeSessions(accountId: string, sessionIds: readonly string[]): Promise<void> {
      if (!accountId || sessionIds.length === 0) return;
      await change(async (statements) => {
        for (const table of BODY_TABLES) {
          await statements.run(
            `DELETE FROM ${table}
             WHERE accountId = ? AND sessionId IN (SELECT value FROM json_each(?))`,
            [accountId, JSON.stringify(sessionIds)],
          );
        }
      });
    },

    async removeAccount(accountId: string): Promise<void> {
      if (!accountId) return;
      await change(async (statements) => {
        for (const table of BODY_TABLES) {
          await statements.run(`DELETE FROM ${table} WHERE accountId = ?`, [accountId]);
        }
      });
    },

    /** The listener hears of every change of this conversation once it is stored. */
    subscribe(accountId: string, sessionId: string, listener: StateListener): () => void {
      assertIdentity(accountId, sessionId);
      const key = listenerKey(accountId, sessionId);
      const group = listeners.get(key) ?? new Set();
      listeners.set(key, group.add(listener));
      return () => {
        group.delete(listener);
        if (group.size === 0 && listeners.get(key) === group) listeners.delete(key);
      };
    },
  };
}

export type PersonalSessionBodyStore = ReturnType<typeof createPersonalSessionBodyStore>;

export const personalSessionBodyStore = createPersonalSessionBodyStore(getDb);
