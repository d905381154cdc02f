import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { useSessionsStore } from '@/model/stores/sessionsStore';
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

/** Fails when the service cannot be asked. */
const isDeleted = (sessionId: string): Promise<boolean> =>
  sessionAccountClient.getSession(sessionId).then(
    ({ deletedAt }) => !!deletedAt,
    (error) => {
      if (apiErrorStatus(error) === 404) return true;
      throw error;
    },
  );

/**
 * A forced sign-out wipes the database and keeps what was written and not sent. Where that was the
 * first of a session, nobody else can bring the session back into the lists: it is made again from
 * the message, or from the text that still stands in its composer. Where an agent of a room has begun
 * anew meanwhile, its next session takes the words over.
 */
export async function restoreStrandedDrafts(
  accountId: string,
  engine: Pick<SyncEngine, 'persistSession'>,
): Promise<void> {
  const withDraft = getChatDrafts(accountId).map(([sessionId]) => sessionId);
  for (const sessionId of new Set([...getChatOutboundSessionIds(accountId), ...withDraft])) {
    const messages = getChatOutboundMessages(accountId, sessionId);
    const draft = getChatDraft(accountId, sessionId);
    const message = messages.find(({ origin }) => origin);
    const origin = message?.origin ?? draft?.origin;
    if (await db.getSessionDeletion(sessionId)) continue;
    const held = await db.getSessionSyncTarget(sessionId);
    const hasPlace = [draft, ...messages].some((written) => written?.place);
    if (!held && hasPlace && (await isDeleted(sessionId)))
      showSessionDeletion(sessionId, accountId);
    if (!origin) continue;
    if (held?.localCreationState) continue;
    const createdAt = message && new Date(message.ts).toISOString();
    // The service's own record is listed only once it has a conversation.
    await engine.persistSession(
      held
        ? { ...held, localCreationState: 'created' }
        : buildLocalSessionDraft(origin, accountId, sessionId, createdAt),
    );
    useSessionsStore.getState().upsertSessions(await db.getSessions([sessionId]));
  }
}
