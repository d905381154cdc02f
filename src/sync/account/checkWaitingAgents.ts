import { whenever } from '@/model/screen/whenever';
import { waitsForPerson } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { askWhetherBusy, reachableDaemon } from '@/sync/account/askWhetherBusy';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { connectionTime } from '@/sync/relay/status/connectivity';

const waitingSessions = () =>
  useSessionsStore
    .getState()
    .sessions.filter((session) => waitsForPerson(session.activity) && reachableDaemon(session));

/**
 * A question may stay open for days. If the computer is restarted in the meantime, only the machine knows that the
 * question is over. So the machines are asked about all agents in the lists that wait for a person: after each new
 * connection, when a machine comes back, and when another agent waits. Runs until the returned function is called.
 */
export const checkWaitingAgents = (): (() => void) =>
  whenever(
    [useSessionsStore, useMachinesStore, { subscribe: engineRuntime.subscribeConnectivity }],
    () => {
      const runs = waitingSessions().map(({ activity }) => activity?.runId);
      return [connectionTime(engineRuntime.getConnectivitySnapshot()), runs.join()] as const;
    },
    ([connection]) => {
      if (connection === null) return;
      for (const session of waitingSessions()) void askWhetherBusy(session, engineRuntime);
    },
  );
