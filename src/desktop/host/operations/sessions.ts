import type { Operations } from '@/desktop/host/operations/operation';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { putListedSession, useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { engineRuntime } from '@/sync/account/engineRuntime';
import type { NativeCleanupPolicy } from '@/sync/engine/sessionDeletions';
import type { SessionPageOptions } from '@/sync/engine/sessionLists';
import type { ReadWatermark, SessionUserStateChange } from '@/sync/engine/waitingChanges';
import { syncVisiblePersonalSessionBody } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';

/** The engine only stores the session. `putListedSession` also shows the session in the window at once. */
async function persistSession(session: Session): Promise<void> {
  await engineRuntime.persistSession(session);
  const isDeleted = await db.getSessionDeletion(session.id);
  if (!isDeleted) putListedSession(session);
}

export const sessionCommands: Operations = {
  async 'session.create'(payload: SessionLaunchPayload) {
    const session = await machineAccountClient.createSession(payload);
    useSessionsStore.getState().upsertSession(session);
    return { session };
  },
  'session.persist': persistSession,
  async 'session.delete'(sessionId: string, policy?: NativeCleanupPolicy) {
    await engineRuntime.deleteSession(sessionId, policy);
    // "none" is used to undo the creation of a session. The machine may already have reported the
    // session to the service, so it is deleted there too.
    if (policy === 'none') await machineAccountClient.deleteSession(sessionId).catch(unlessGone);
  },
  'session.updateUserState': (sessionId: string, change: SessionUserStateChange) =>
    engineRuntime.updateSessionUserState(sessionId, change),
  'session.markRead': (sessionId: string, lastReadAt?: string, watermark?: ReadWatermark) =>
    engineRuntime.markSessionRead(sessionId, lastReadAt, watermark),
  'session.loadProjectPage': (projectId: string, page?: SessionPageOptions) =>
    engineRuntime.loadProjectSessions(projectId, page),
  'session.body.syncVisible': (sessionId: string) => syncVisiblePersonalSessionBody(sessionId),
};
