import type { Session } from '@/model/session/session';
import type { Database, Statements } from '@/platform/database/types';
import { publishReadySessions } from '@/storage/bodies/personalSessionBodySchema';
import { withWriteTransaction } from '@/storage/database/database';
import { selectJsonRow } from '@/storage/database/tableColumns';
import { sessionColumns } from '@/storage/sessions/sessionIndexSchema';
import { noteMachines } from '@/storage/sessions/sessionMachines';
import { sessionSyncTargets } from '@/storage/sessions/sessionQueries';
import { findSessions, missingSessionValue, sessionToRow } from '@/storage/sessions/sessionRow';

/** A session that was once stored as internal, and so is hidden from lists, stays internal. */
const UPSERT_SESSIONS = `
  INSERT INTO sessions (${Object.keys(sessionColumns).join(', ')})
  SELECT ${selectJsonRow(sessionColumns)} FROM json_each(?) WHERE TRUE
  ON CONFLICT (id) DO UPDATE SET
    ${Object.keys(sessionColumns)
      .filter((column) => column !== 'nativeSessionVisibility')
      .map((column) => `${column} = excluded.${column}`)
      .join(', ')},
    nativeSessionVisibility = iif(
      sessions.nativeSessionVisibility = 'internal', 'internal', excluded.nativeSessionVisibility)`;

/** Changes a cursor of 0 to 1. With 0, the next sync would start over and remove the new draft session. */
const START_SYNC_CURSOR = `
  INSERT INTO meta (key, value) VALUES ('sessionSyncCursor', '1')
  ON CONFLICT (key) DO UPDATE SET value = '1' WHERE CAST(value AS INTEGER) = 0`;

const LISTED_IDS = 'IN (SELECT value FROM json_each(?))';

/** Replaces whole rows. Lists then show those sessions whose conversation is stored. */
export async function writeSessions(
  statements: Statements,
  sessions: readonly Session[],
): Promise<void> {
  if (sessions.length === 0) return;
  if (sessions.some((session) => missingSessionValue(session) >= 0)) {
    throw new Error('A session needs an id, a machine and a user.');
  }
  await statements.run(UPSERT_SESSIONS, [JSON.stringify(sessions.map(sessionToRow))]);
  noteMachines(sessions);
  if (sessions.some((session) => session.localCreationState === 'draft')) {
    await statements.run(START_SYNC_CURSOR);
  }
  await publishReadySessions(
    statements,
    sessions.map((session) => session.id),
  );
}

/**
 * Whether writing `next` would change nothing. `bodyStorageMode` is compared separately, because a record
 * lacks it if the stored mode is unknown to this app. For such a record, `sessionToRow` returns the usual mode
 * instead of the stored one.
 */
const isUnchanged = (stored: Session | undefined, next: Session): boolean =>
  !!stored &&
  stored.bodyStorageMode === next.bodyStorageMode &&
  JSON.stringify(sessionToRow(stored)) === JSON.stringify(sessionToRow(next));

/** Changes of the session index that touch several tables, each in one transaction. */
export const createSessionChanges = (opener: () => Promise<Database>) => ({
  /**
   * Reads, changes and writes the records in one transaction, so that no other write is lost in between.
   * Leaves out sessions whose deletion is confirmed. Returns the records that have changed.
   */
  async changeSessions(
    ids: readonly string[],
    change: (id: string, stored: Session | undefined) => Session | null,
  ): Promise<Session[]> {
    if (ids.length === 0) return [];
    return withWriteTransaction(await opener(), async (statements) => {
      const listed = [JSON.stringify(ids)];
      const found = await findSessions(statements, sessionSyncTargets(`id ${LISTED_IDS}`), listed);
      const gone = await statements.all<{ sessionId: string }>(
        `SELECT sessionId FROM session_deletions WHERE state = 'confirmed' AND sessionId ${LISTED_IDS}`,
        listed,
      );
      const stored = new Map(found.map((session) => [session.id, session]));
      const deleted = new Set(gone.map(({ sessionId }) => sessionId));
      const changed = [...new Set(ids)].flatMap((id) => {
        const next = deleted.has(id) ? null : change(id, stored.get(id));
        return !next || isUnchanged(stored.get(id), next) ? [] : [next];
      });
      await writeSessions(statements, changed);
      return changed;
    });
  },

  /**
   * Removes the sessions from the index for good. Returns the ids of those that may still have a stored
   * conversation, which the caller has to remove. They include:
   * - sessions whose deletion was already confirmed: the app may have been closed before it removed the
   *   conversation
   * - sessions that were never in the index, but whose messages a machine has sent
   */
  async confirmSessionDeletions(
    deletions: readonly { sessionId: string; deletedAt?: string | null }[],
  ): Promise<string[]> {
    if (deletions.length === 0) return [];
    const rows = JSON.stringify(deletions.map((item) => [item.sessionId, item.deletedAt ?? null]));
    const ids = deletions.map(({ sessionId }) => sessionId);
    return withWriteTransaction(await opener(), async (statements) => {
      // Read before the deletions are stored, because afterwards all sessions would be found here.
      const traces = await statements.all<{ sessionId: string }>(
        `SELECT sessionId FROM session_deletions WHERE sessionId ${LISTED_IDS}
         UNION SELECT sessionId FROM personal_session_body_state WHERE sessionId ${LISTED_IDS}`,
        [JSON.stringify(ids), JSON.stringify(ids)],
      );
      await statements.run(
        `INSERT INTO session_deletions (sessionId, deletedAt, state, nativeCleanupPolicy)
         SELECT value ->> 0, coalesce(value ->> 1, previous.deletedAt, ?), 'confirmed', 'none'
         FROM json_each(?) LEFT JOIN session_deletions AS previous ON previous.sessionId = value ->> 0
         WHERE TRUE
         ON CONFLICT (sessionId) DO UPDATE SET
           state = 'confirmed', nativeCleanupPolicy = 'none', deletedAt = excluded.deletedAt`,
        [new Date().toISOString(), rows],
      );
      const removed = await removeRows(statements, ids);
      return [...new Set([...removed, ...traces.map(({ sessionId }) => sessionId)])];
    });
  },

  /** Lists show the sessions again, except those whose deletion the service has already confirmed. */
  async withdrawSessionDeletions(ids: readonly string[]): Promise<void> {
    await withWriteTransaction(await opener(), (statements) =>
      statements.run(
        `DELETE FROM session_deletions WHERE state = 'pending' AND sessionId ${LISTED_IDS}`,
        [JSON.stringify(ids)],
      ),
    );
  },

  /** Removes the sessions without storing a deletion, so that they can be added again later. */
  async removeSessions(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    await withWriteTransaction(await opener(), (statements) => removeRows(statements, ids));
  },
});

async function removeRows(statements: Statements, ids: readonly string[]): Promise<string[]> {
  const listed = [JSON.stringify(ids)];
  const removed = await statements.all<{ id: string }>(
    `DELETE FROM sessions WHERE id ${LISTED_IDS} RETURNING id`,
    listed,
  );
  await statements.run(
    `DELETE FROM personal_session_published_index WHERE sessionId ${LISTED_IDS}`,
    listed,
  );
  return removed.map(({ id }) => id);
}
