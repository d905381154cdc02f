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
 * A forced sign-out wipes the database and keeps what was written and not sent. Where that was the
 * first of a session, nobody else can bring the session back into the lists: it is made again from
 * the message, or from the text that still stands in its composer.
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
    // The service's own record is listed only once it has a conversation.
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
 * An agent of a room may have begun anew during the sign-out, and the wiped database does not tell that
 * its former session is deleted. What was written there goes to the next one, as after any deletion.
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
