import type { Session } from '@/model/session/session';
import { sessionById } from '@/model/stores/sessionsStore';
import {
  type SessionUpdate,
  sessionAccountClient,
} from '@/sync/account/clients/sessionAccountClient';

/**
 * Changes a session at the service, and returns its record from the list, so that the caller can show the
 * change at once. Returns undefined if the caller should show nothing: the session is no longer listed, or it
 * got another title during the request, perhaps from another device.
 */
export async function updateListedSession(
  sessionId: string,
  change: SessionUpdate,
): Promise<Session | undefined> {
  const before = sessionById(sessionId)?.titleRevision;
  await sessionAccountClient.updateSession(sessionId, change);
  const now = sessionById(sessionId);
  return 'title' in change && now?.titleRevision !== before ? undefined : now;
}
