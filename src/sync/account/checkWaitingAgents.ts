import { whenever } from '@/model/screen/whenever';
import { type Session, waitsForPerson } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { askWhetherBusy, reachableDaemon } from '@/sync/account/askWhetherBusy';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { connectionTime } from '@/sync/relay/status/connectivity';

/** The sessions whose agents wait for a person, by the connection and the run. Empty while not connected. */
function waitingRuns(): Map<string, Session> {
  const connection = connectionTime(engineRuntime.getConnectivitySnapshot());
  const { sessions } = useSessionsStore.getState();
  const waiting = sessions.filter(
    (session) =>
      connection !== null && waitsForPerson(session.activity) && reachableDaemon(session),
  );
  return new Map(
    waiting.map((session) => [[connection, session.id, session.activity?.runId].join(), session]),
  );
}

/**
 * A question may stay open for days. If the computer is restarted in the meantime, only the machine knows that the
 * question is over. So the machines are asked about each agent in the lists that waits for a person: when it begins to
 * wait, after each new connection, and when its machine comes back. Runs until the returned function is called.
 */
export function checkWaitingAgents(): () => void {
  let asked = new Map<string, Session>();
  return whenever(
    [useSessionsStore, useMachinesStore, { subscribe: engineRuntime.subscribeConnectivity }],
    () => [[...waitingRuns().keys()].join()],
    () => {
      const waiting = waitingRuns();
      for (const [run, session] of waiting) {
        if (!asked.has(run)) void askWhetherBusy(session, engineRuntime);
      }
      asked = waiting;
    },
  );
}
