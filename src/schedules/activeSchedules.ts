import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { hasActiveSchedule } from '@/model/session/schedule';
import type { ScheduleClient } from './scheduleClient';

/**
 * Whether a session has tasks to look at; without a session there are none. No event tells of new tasks,
 * so `refresh` asks the service again. Until it answers, its last answer holds.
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
    // If the service can't be asked, there may be tasks.
    const hasActive = await list({ sessionId }).then(hasActiveSchedule, () => true);
    if (isWanted()) store.setState({ hasActive });
  }

  return { ...readable(store), refresh, start: refresh, stop: requests.cancel };
}
