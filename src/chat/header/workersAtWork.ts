import { getSessionLiveActivity } from '@/model/session/session';
import { isManagerWorkerSession } from '@/model/session/sessionList';
import { serviceNow } from '@/service/http/serviceClock';
import { db } from '@/storage/database/db';

/** Counts the workers of a manager that still work, or wait for the person's answer. */
export async function countWorkersAtWork(managerSessionId: string): Promise<number> {
  const linked = await db.getWorkingSessionsLinkedIn(managerSessionId);
  const now = serviceNow();
  return linked.filter(
    (session) => isManagerWorkerSession(session) && getSessionLiveActivity(session, { now }),
  ).length;
}
