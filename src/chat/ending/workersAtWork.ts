import { getSessionLiveActivity } from '@/model/session/session';
import { isManagerWorkerSession } from '@/model/session/sessionList';
import { serviceNow } from '@/service/http/serviceClock';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { askWhetherBusy } from '@/sync/account/askWhetherBusy';
import { ensureMachinesLoaded } from '@/sync/account/reloadMachines';

/**
 * Counts the workers of these managers that still work, or wait for the person's answer. If nothing was heard of a worker
 * for minutes, its machine is asked. Fails if that machine does not answer.
 */
export async function countWorkersAtWork(managerIds: readonly string[]): Promise<number> {
  const workers = (await db.getWorkingSessionsLinkedIn(managerIds)).filter(isManagerWorkerSession);
  const now = serviceNow();
  const silent = workers.filter((session) => !getSessionLiveActivity(session, { now }));
  if (silent.length > 0) await ensureMachinesLoaded();
  const areBusy = await Promise.all(
    silent.map((session) => askWhetherBusy(session, accountRuntime)),
  );
  if (areBusy.includes(null)) throw new Error('A machine does not say whether its agent works');
  return workers.length - areBusy.filter((isBusy) => !isBusy).length;
}
