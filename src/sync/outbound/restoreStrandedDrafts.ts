import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { db } from '@/storage/database/db';
import { getChatDraft, getChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  getChatOutboundSessionIds,
} from '@/storage/documents/chatOutbound';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { buildLocalSessionDraft } from '@/sync/account/localSessionDraft';
import type { SyncEngine } from '@/sync/engine/syncEngine';
import { showSessionDeletion } from '@/sync/showSessionChanges';

/**
 * A forced sign-out empties the database, but keeps drafts and unsent messages. A session that had no
 * conversation yet is then missing from the lists, and the service can't bring it back. So it is made again
 * from the `origin` that is stored with its first message or its draft.
 */
export async function restoreStrandedDrafts(
  accountId: string,
  engine: Pick<SyncEngine, 'persistSession' | 'showStored'>,
): Promise<void> {
  const withDraft = getChatDrafts(accountId).map(([sessionId]) => sessionId);
  for (const sessionId of new Set([...getChatOutboundSessionIds(accountId), ...withDraft])) {
    const message = getChatOutboundMessages(accountId, sessionId).find(({ origin }) => origin);
    const origin = message?.origin ?? getChatDraft(accountId, sessionId)?.origin;
    if (!origin || (await db.getSessionDeletion(sessionId))) continue;
    const held = await db.getSessionSyncTarget(sessionId);
    if (held?.localCreationState) continue;
    const createdAt = message && new Date(message.ts).toISOString();
    // With "created" the lists show the session although it has no conversation.
    await engine.persistSession(
      held
        ? { ...held, localCreationState: 'created' }
        : buildLocalSessionDraft(origin, accountId, sessionId, createdAt),
    );
    await engine.showStored([sessionId]);
  }
}

const isDeleted = (sessionId: string): Promise<boolean> =>
  sessionAccountClient.getSession(sessionId).then(
    ({ deletedAt }) => !!deletedAt,
    (error) => {
      if (apiErrorStatus(error) === 404) return true;
      throw error;
    },
  );

/**
 * While the user was signed out, an agent in a room may have got a new session. The emptied database does
 * not tell that the old session was deleted, so the service is asked. Drafts and unsent messages of the old
 * session then go to the new one, as after any deletion.
 */
export async function passOnStrandedWords(accountId: string): Promise<void> {
  const drafts = getChatDrafts(accountId).filter(([, { place, isOrphan }]) => place && !isOrphan);
  const waiting = getChatOutboundSessionIds(accountId).filter((sessionId) =>
    getChatOutboundMessages(accountId, sessionId).some(({ place }) => place),
  );
  for (const sessionId of new Set([...drafts.map(([id]) => id), ...waiting])) {
    if (await db.getSessionSyncTarget(sessionId)) continue;
    if (await isDeleted(sessionId)) showSessionDeletion(sessionId, accountId);
  }
}
