import { readMember } from '@/model/read/answers';
import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { createLocalSessionPromoter } from '@/sync/account/localSessionDraft';

async function readStored(sessionId: string): Promise<Session | undefined> {
  const deletion = await db.getSessionDeletion(sessionId);
  return deletion ? undefined : ((await db.getSessionSyncTarget(sessionId)) ?? undefined);
}

/** `lookUp` finds a session that is known without the local database, which need not hold it. */
export const createSessionPromoter = (lookUp: (sessionId: string) => Session | undefined) =>
  createLocalSessionPromoter({
    read: async (sessionId) => lookUp(sessionId) ?? readStored(sessionId),
    async create(sessionId, input) {
      const path = apiPath`/sessions/local/${sessionId}`;
      return readMember(await authApi(path, jsonRequest('POST', input)), 'session', readSession);
    },
    persist: (session) => accountRuntime.persistSession(session),
    publish: (session) => useSessionsStore.getState().upsertSession(session),
    accountId: () => useAuthStore.getState().user?.id ?? '',
  });

/** Settles once the session exists at the service: at once, unless it is still a draft. */
export const ensureLocalSession = createSessionPromoter(() => undefined);
