import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import {
  type SessionUpdate,
  sessionAccountClient,
} from '@/sync/account/clients/sessionAccountClient';

const listed = (sessionId: string): Session | undefined =>
  useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);

/**
 * Changes a session at the service, and gives the listed record that is to show the change at once. There
 * is none when the session has left the list during the request, or when a newer title has come: it may be
 * another device's.
 */
export async function updateListedSession(
  sessionId: string,
  change: SessionUpdate,
): Promise<Session | undefined> {
  const before = listed(sessionId)?.titleRevision;
  await sessionAccountClient.updateSession(sessionId, change);
  const now = listed(sessionId);
  return 'title' in change && now?.titleRevision !== before ? undefined : now;
}
