import { useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';
import { getChatDraft, getChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  getChatOutboundSessionIds,
} from '@/storage/documents/chatOutbound';
import { buildLocalSessionDraft } from '@/sync/account/localSessionDraft';
import type { SyncEngine } from '@/sync/engine/syncEngine';

/**
 * A forced sign-out wipes the database and keeps what was written and not sent. Where that was the
 * first of a session, nobody else can bring the session back into the lists: it is made again from
 * the message, or from the text that still stands in its composer.
 */
export async function restoreStrandedDrafts(
  accountId: string,
  engine: Pick<SyncEngine, 'persistSession'>,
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
    useSessionsStore.getState().upsertSessions(await db.getSessions([sessionId]));
  }
}
