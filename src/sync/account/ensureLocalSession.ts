import { readMember } from '@/model/read/answers';
import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { changeAccount } from '@/service/http/httpClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { createLocalSessionPromoter } from '@/sync/account/localSessionDraft';

async function readStored(sessionId: string): Promise<Session | undefined> {
  if (await db.getSessionDeletion(sessionId)) return undefined;
  const session = await db.getSessionSyncTarget(sessionId);
  // The database was emptied, for example after an update, and the service's list has not arrived yet. The message
  // then has to wait.
  if (!session) throw new Error('Session is not stored');
  return session;
}

/** Fails at once if the answer is lost. The chat then repeats the request later. */
async function createOnce(sessionId: string, input: object): Promise<Session> {
  const answer = await changeAccount(
    (send) => send('POST /sessions/local/:sessionId', { sessionId }, input),
    'repeatable',
  );
  return readMember(answer, 'session', readSession);
}

interface PromoterOptions {
  /** Can return a session that the caller has, but that is not in the local database. */
  lookUp?(sessionId: string): Session | undefined;
  /** A caller that doesn't repeat a failed call gives `sessionAccountClient.createOrFind`. */
  create?: typeof createOnce;
}

export const createSessionPromoter = ({ lookUp, create = createOnce }: PromoterOptions = {}) =>
  createLocalSessionPromoter({
    read: async (sessionId) => lookUp?.(sessionId) ?? readStored(sessionId),
    create,
    persist: (session) => accountRuntime.persistSession(session),
    publish: (session) => useSessionsStore.getState().upsertSession(session),
    accountId: () => useAuthStore.getState().user?.id ?? '',
  });

/** Creates the session at the service if it is still a draft session. Settles when the service has it. */
export const ensureLocalSession = createSessionPromoter();
