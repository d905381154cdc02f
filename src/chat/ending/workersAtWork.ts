import { getSessionLiveActivity } from '@/model/session/session';
import { isManagerWorkerSession } from '@/model/session/sessionList';
import { serviceNow } from '@/service/http/serviceClock';
import { db } from '@/storage/database/db';

/** Counts the workers of these managers that still work, or wait for the person's answer. */
export async function countWorkersAtWork(managerIds: readonly string[]): Promise<number> {
  const linked = await db.getWorkingSessionsLinkedIn(managerIds);
  const now = serviceNow();
  return linked.filter(
    (session) => isManagerWorkerSession(session) && getSessionLiveActivity(session, { now }),
  ).length;
}
