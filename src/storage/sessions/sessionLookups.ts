import type { Session } from '@/model/session/session';
import type { Database } from '@/platform/database/types';
import { ACCOUNT_ID, IS_COMPLETE } from '@/storage/bodies/personalSessionBodySchema';
import { publishedSessions, sessionSyncTargets } from '@/storage/sessions/sessionQueries';
import { findSessions } from '@/storage/sessions/sessionRow';

/** The parameter is the account's id. */
const noBody = (condition: string): string => `NOT EXISTS (
  SELECT 1 FROM personal_session_body_state AS body WHERE accountId = ? AND ${condition})`;

/**
 * SQL: false if another installation of the daemon has sent the stored messages, and the newest message that the
 * session's record names is not among them. After a computer was installed anew, its daemon counts the revisions from 1
 * again, so the stored revision doesn't tell whether messages are missing.
 */
const HAS_NEWEST_MESSAGE = `(
  coalesce(body.daemonInstallationId = (
    SELECT daemonInstallationId FROM machines WHERE id = sessions.machineId), TRUE)
  OR sessions.lastVisibleMessageId IS NULL
  OR EXISTS (
    SELECT 1 FROM personal_session_messages AS message
    WHERE message.accountId = body.accountId AND message.sessionId = body.sessionId
      AND message.messageId = sessions.lastVisibleMessageId))`;

const SESSIONS_BEHIND = sessionSyncTargets(`deletedAt IS NULL
  AND (
    bodyRevision > 0
    AND ${noBody(`sessionId = sessions.id AND ${IS_COMPLETE} AND ${HAS_NEWEST_MESSAGE}`)}
    OR id IN (
      SELECT key FROM json_each(?) AS mark
      WHERE value > 0 AND ${noBody('sessionId = mark.key AND cachedBodyRevision >= mark.value')})
  )
  AND ${noBody('sessionId = sessions.id AND deleted = 1')}`);

/**
 * Includes internal sessions, because lists need them to decide which other sessions are hidden. Also includes sessions
 * whose agent is at work, because a worker among them may wait for the person.
 */
const POSSIBLY_UNREAD = publishedSessions(`(
  sessions.nativeSessionVisibility = 'internal' OR sessions.activity IS NOT NULL
  OR sessions.userState ->> 'manualUnread'
  OR published.attentionCount > 0 AND (
    published.attentionCount IS NOT sessions.userState ->> 'lastReadAttentionCount'
    OR published.lastAttentionId IS NOT sessions.userState ->> 'lastReadAttentionId'))`);

/** A manager's conversation has a link to each worker, which ends with the worker's id. */
const WORKING_AND_LINKED = sessionSyncTargets(`deletedAt IS NULL AND activity IS NOT NULL
  AND EXISTS (
    SELECT 1 FROM personal_session_messages AS message
    WHERE message.accountId = ${ACCOUNT_ID}
      AND message.sessionId IN (SELECT value FROM json_each(?))
      AND message.role = 'agent' AND instr(message.payload, '/' || sessions.id || ')'))`);

/** Frequent queries that search all sessions. They load only the records that they find, to be fast. */
export function createSessionLookups(opener: () => Promise<Database>) {
  const ids = async (condition: string, ...parameters: string[]): Promise<string[]> => {
    const rows = await (await opener()).all<{ id: string }>(
      `SELECT id FROM sessions WHERE deletedAt IS NULL AND ${condition}`,
      parameters,
    );
    return rows.map(({ id }) => id);
  };

  return {
    getWorkingSessionIds: () => ids('activity IS NOT NULL'),

    getSessionIdsWithWaitingChanges: () =>
      ids(`(userState ->> 'readSyncPending' OR userState ->> 'waiting' IS NOT NULL)`),

    getSessionIdsOfOtherMachines: (machineIds: readonly string[]) =>
      ids('machineId NOT IN (SELECT value FROM json_each(?))', JSON.stringify(machineIds)),

    /** Enough to count the unread sessions: leaves out those that the user has certainly read. */
    async getPossiblyUnreadSessions(): Promise<Session[]> {
      return findSessions(await opener(), POSSIBLY_UNREAD);
    },

    /**
     * The sessions with messages that are not stored yet: the phone's copy of the conversation is not complete, or its
     * machine has `announced` a higher revision.
     */
    async getSessionsBehind(
      accountId: string,
      announced: ReadonlyMap<string, number>,
    ): Promise<Session[]> {
      const marks = JSON.stringify(Object.fromEntries(announced));
      const parameters = [accountId, marks, accountId, accountId];
      return findSessions(await opener(), SESSIONS_BEHIND, parameters);
    },

    /** The sessions to which agents have linked in these conversations, if their own agent is at work. */
    async getWorkingSessionsLinkedIn(sessionIds: readonly string[]): Promise<Session[]> {
      return findSessions(await opener(), WORKING_AND_LINKED, [JSON.stringify(sessionIds)]);
    },

    /** ISO time; null without sessions. */
    async getOldestSessionUpdate(): Promise<string | null> {
      const row = await (await opener()).get<{ oldest: string | null }>(
        'SELECT min(updatedAt) AS oldest FROM sessions',
      );
      return row?.oldest ?? null;
    },
  };
}
