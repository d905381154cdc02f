import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { hasActiveSchedule } from '@/model/session/schedule';
import type { ScheduleClient } from './scheduleClient';

/**
 * Whether a session has scheduled tasks; false without a session. No event reports new tasks, so
 * `refresh` asks the service again. Until the service answers, the last answer is used.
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
    // If the service doesn't answer, there may be tasks, so assume that there are.
    const hasActive = await list({ sessionId }).then(hasActiveSchedule, () => true);
    if (isWanted()) store.setState({ hasActive });
  }

  return { ...readable(store), refresh, start: refresh, stop: requests.cancel };
}
