import type { Database, Statements } from '@/platform/database/types';
import {
  assertIdentity,
  assertRevision,
  PersonalBodyRevisionError,
} from '@/storage/bodies/bodyRevision';
import {
  deleteBody,
  EMPTY_BODY,
  type PersonalSessionBodyState,
  readState,
  writeState,
} from '@/storage/bodies/personalSessionBodyRows';
import { withWriteTransaction } from '@/storage/database/database';
import { deleteRows } from '@/storage/database/payloadTables';

const BODY_TABLES = [
  'personal_session_messages',
  'personal_session_message_tombstones',
  'personal_session_body_state',
  'personal_session_published_index',
];

/**
 * Removes stored conversations, and restores deleted ones. Only `markDeleted` also stores that a conversation
 * was deleted. Its messages are then refused if they arrive later.
 */
export function createBodyRemoval(
  provider: () => Promise<Database>,
  notify: (state: PersonalSessionBodyState) => void,
) {
  const change = async <Result>(operation: (statements: Statements) => Promise<Result>) =>
    withWriteTransaction(await provider(), operation);

  return {
    /**
     * Ends the deletion of a conversation. The conversation is still empty then, and its messages are fetched
     * again from the beginning. Does nothing if the conversation is not deleted.
     */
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
          ...EMPTY_BODY,
          accountId,
          sessionId,
          lastAccessedAt: new Date().toISOString(),
          deletionRevision,
          deleted: false,
        };
        await writeState(statements, next);
        return next;
      });
      if (restored) notify(restored);
    },

    /** Does nothing if a later deletion or restoration is already stored. */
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
          ...EMPTY_BODY,
          accountId,
          sessionId,
          cachedBodyRevision: state?.cachedBodyRevision ?? 0,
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

    /** Removes the conversations without marking them as deleted, so that they can be fetched again. */
    async removeSessions(accountId: string, sessionIds: readonly string[]): Promise<void> {
      if (!accountId || sessionIds.length === 0) return;
      await change(async (statements) => {
        await deleteRows(
          statements,
          BODY_TABLES,
          'accountId = ? AND sessionId IN (SELECT value FROM json_each(?))',
          [accountId, JSON.stringify(sessionIds)],
        );
      });
    },

    async removeAccount(accountId: string): Promise<void> {
      if (!accountId) return;
      await change((statements) =>
        deleteRows(statements, BODY_TABLES, 'accountId = ?', [accountId]),
      );
    },
  };
}
