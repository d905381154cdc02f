import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { hasActiveSchedule } from '@/model/session/schedule';
import type { ScheduleClient } from './scheduleClient';

/**
 * Whether a session has tasks to look at; never without an id. No event tells of new tasks, so the
 * service is asked again on `refresh`, and its last answer stands until then.
 */
export function createActiveSchedules(
  sessionId: string | null,
  { list }: Pick<ScheduleClient, 'list'>,
) {
  const store = createStore(() => ({ hasActive: false }));
  const requests = currentOnly();

  async function refresh(): Promise<void> {
    if (!sessionId) return;
    const isWanted = requests.begin();
    // Where nobody can say, there may be some.
    const hasActive = await list({ sessionId }).then(hasActiveSchedule, () => true);
    if (isWanted()) store.setState({ hasActive });
  }

  return { ...readable(store), refresh, start: refresh, stop: requests.cancel };
}
