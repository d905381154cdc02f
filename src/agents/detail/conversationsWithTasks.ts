/*
 * Keeps the ids of the given sessions that have active scheduled tasks, in the given order.
 * `start` loads them, and loads again when the network returns. `stop` ends that and cancels a
 * running refresh.
 */
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { hasActiveSchedule } from '@/model/session/schedule';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import type { ScheduleClient } from '@/schedules/scheduleClient';

/** The ids of those sessions that have scheduled tasks. If the service does not answer, the last answer stays. */
export function createConversationsWithTasks(
  sessionIds: readonly string[],
  { list }: Pick<ScheduleClient, 'list'>,
) {
  const store = createStore<readonly string[]>()(() => []);
  const requests = currentOnly();
  let stopWaiting = () => {};

  async function refresh(): Promise<void> {
    const isWanted = requests.begin();
    // Read before the requests, so a failed one keeps its session's earlier result: a listed `b`
    // stays listed while `a` is updated.
    const known = store.getState();
    const haveTasks = await Promise.all(
      sessionIds.map((sessionId) =>
        list({ sessionId }).then(hasActiveSchedule, () => known.includes(sessionId)),
      ),
    );
    // `true` replaces the state. Otherwise zustand would merge the array into a plain object.
    if (isWanted())
      store.setState(
        sessionIds.filter((_, index) => haveTasks[index]),
        true,
      );
  }

  return {
    ...readable(store),
    refresh,
    start(): void {
      stopWaiting = onNetworkReturn(() => void refresh());
      void refresh();
    },
    stop(): void {
      stopWaiting();
      requests.cancel();
    },
  };
}
