import { useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';
import {
  getChatOutboundMessages,
  getChatOutboundSessionIds,
} from '@/storage/documents/chatOutbound';
import { buildLocalSessionDraft } from '@/sync/account/localSessionDraft';
import type { SyncEngine } from '@/sync/engine/syncEngine';

/**
 * A forced sign-out wipes the database and keeps the unsent messages. Where one was the first of a
 * session, nobody else can bring that session back into the lists: it is made again from the message.
 */
export async function restoreStrandedDrafts(
  accountId: string,
  engine: Pick<SyncEngine, 'persistSession'>,
): Promise<void> {
  for (const sessionId of getChatOutboundSessionIds(accountId)) {
    const first = getChatOutboundMessages(accountId, sessionId).find(({ origin }) => origin);
    if (!first?.origin || (await db.getSessionDeletion(sessionId))) continue;
    const held = await db.getSessionSyncTarget(sessionId);
    if (held?.localCreationState) continue;
    const createdAt = new Date(first.ts).toISOString();
    // The service's own record is listed only once it has a conversation.
    await engine.persistSession(
      held
        ? { ...held, localCreationState: 'created' }
        : buildLocalSessionDraft(first.origin, accountId, sessionId, createdAt),
    );
    useSessionsStore.getState().upsertSessions(await db.getSessions([sessionId]));
  }
}
