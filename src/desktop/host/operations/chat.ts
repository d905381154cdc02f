/*
 * Answers a window's questions about one session: the session itself, which can come from the
 * database, and its room binding, which comes only from the service.
 */
import type { Operations } from '@/desktop/host/operations/operation';
import { isDenied } from '@/model/failure/apiErrorStatus';
import type { Session } from '@/model/session/session';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';

interface OfSession {
  sessionId: string;
}

/** Reads the session from the service, or from the database if the service can't be reached. */
async function findSession(sessionId: string): Promise<Session> {
  try {
    return await sessionAccountClient.getSession(sessionId);
  } catch (error) {
    // After a denial the database isn't read, so a stored copy can't get round the service's
    // decision.
    const stored = isDenied(error) ? null : await db.getSessionSyncTarget(sessionId);
    // A stored session that is marked as deleted counts as missing. The caller then gets the
    // service's error, not one about the database.
    if (!stored || stored.deletedAt) throw error;
    return stored;
  }
}

export const chatOperations: Operations = {
  'session.index.get': async ({ sessionId }: OfSession) => ({
    session: await findSession(sessionId),
  }),
  'room.binding.getBySession': async ({ sessionId }: OfSession) => ({
    binding: await roomAccountClient.getSessionBinding(sessionId),
  }),
};
