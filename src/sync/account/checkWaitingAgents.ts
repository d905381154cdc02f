import { delay } from '@/model/async/delay';
import { endAll, whenever } from '@/model/screen/whenever';
import { type Session, waitsForPerson } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { askWhetherBusy, reachableDaemon } from '@/sync/account/askWhetherBusy';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { connectionTime } from '@/sync/relay/status/connectivity';

/**
 * If a machine doesn't say that the agent is busy, it is asked again after these pauses. A restarted machine may need ten
 * minutes until it has continued its tasks (see `SessionActivities.onIdle`).
 */
const PAUSES_MS = [2, 3, 6].map((minutes) => minutes * 60_000);

/**
 * The sessions whose agents wait for a person, as far as the service knows. Some of their questions may have disappeared
 * already, because the machine said "idle". When a machine has to be asked anew, its sessions get new keys. Empty while
 * not connected.
 */
function waitingRuns(): Map<string, Session> {
  const connection = connectionTime(engineRuntime.getConnectivitySnapshot());
  const engine = getSyncEngine();
  const waiting = new Map<string, Session>();
  if (connection === null || !engine) return waiting;
  for (const session of useSessionsStore.getState().sessions) {
    const run = engine.reportedActivity(session.id);
    if (!run || !waitsForPerson(run) || !reachableDaemon(session)) continue;
    waiting.set([connection, session.id, run.runId, run.idleSince === 0].join(), session);
  }
  return waiting;
}

/**
 * A question may stay open for days. If the computer is restarted in the meantime, only the machine knows whether the
 * question is over. So the machines are asked about each agent in the lists that waits for a person: when it begins to
 * wait, after each new connection, when its machine comes back, and when something speaks against its run (see
 * `SessionActivities.doubt`). Runs until the returned function is called.
 */
export function checkWaitingAgents(): () => void {
  let asked = new Map<string, Session>();

  async function ask(run: string, session: Session, [pause, ...later] = PAUSES_MS): Promise<void> {
    const isBusy = await askWhetherBusy(session, engineRuntime);
    if (isBusy || pause === undefined) return;
    await delay(pause);
    if (asked.has(run)) await ask(run, session, later);
  }

  return endAll(
    () => asked.clear(),
    whenever(
      [useSessionsStore, useMachinesStore, { subscribe: engineRuntime.subscribeConnectivity }],
      () => [[...waitingRuns().keys()].join()],
      () => {
        const before = asked;
        asked = waitingRuns();
        for (const [run, session] of asked) if (!before.has(run)) void ask(run, session);
      },
    ),
  );
}
