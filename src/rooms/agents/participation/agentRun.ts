import { stopRoomAgentTask } from '@/agents/participation/stopRoomAgentTask';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import {
  getSessionLiveActivity,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { useChatStore } from '@/model/stores/chatStore';
import { machineById } from '@/model/stores/machinesStore';
import { type SessionsStore, sessionById } from '@/model/stores/sessionsStore';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import type { AccountRuntime } from '@/sync/account/accountRuntime';
import { ensureMachinesLoaded } from '@/sync/account/reloadMachines';
import { AT_ONCE, type StopRuntime, stopRun } from '@/sync/outbound/stopRun';
import { finishBeforeSleep } from '@/sync/relay/urgentWork';

const QUESTION_WAITS = { waitUntilReady: false, responseTimeoutMs: 5000 };

/**
 * The store's copy of a loaded session, if there is one. Only this copy shows whether a run has begun or
 * ended since the session was loaded.
 */
export const liveSession = (loaded: Session, store?: SessionsStore): Session =>
  sessionById(loaded.id, store) ?? loaded;

/** The id of the machine's daemon. Null or undefined if the machine is offline or unknown. */
export function reachableDaemon({ machineId }: Pick<Session, 'machineId'>) {
  const machine = machineById(machineId);
  return machine?.online ? machine.daemonInstallationId : null;
}

/** The run that the panel of this agent shows, if there is one. */
export const shownRunId = (loaded: Session): string | undefined =>
  getSessionLiveActivity(liveSession(loaded))?.runId;

/**
 * Asks the machine whether the agent works. A run counts as over if nothing is heard of it for minutes, unless the
 * machine says that the agent is busy. `runtime` itself notes the answer. Never fails.
 */
export async function askWhetherBusy(
  { id: sessionId, machineId }: Session,
  { requestMachine }: Pick<AccountRuntime, 'requestMachine'>,
): Promise<void> {
  const daemonId = reachableDaemon({ machineId });
  if (!daemonId) return;
  const params = { ...personalSyncIdentity(daemonId), sessionId };
  await requestMachine(machineId, 'chat.queue.get', params, QUESTION_WAITS).catch(() => {});
}

export async function isAgentRunning(
  session: Session,
  runtime: Pick<AccountRuntime, 'requestMachine'>,
): Promise<boolean> {
  await askWhetherBusy(session, runtime);
  const chat = useChatStore.getState();
  const runsInChat = chat.sessionId === session.id && chat.runPhase !== 'idle';
  return runsInChat || !!shownRunId(session);
}

/**
 * Stops the run that the person was asked about. Rejects with "room_agent_machine_offline", with
 * "room_agent_no_active_task" if this run has ended, or with the machine's error.
 */
export async function stopAgentRun(
  loaded: Session,
  runId: string | undefined,
  runtime: StopRuntime,
): Promise<void> {
  const session = liveSession(loaded);
  const daemonInstallationId = reachableDaemon(session);
  if (!daemonInstallationId) throw new Error('room_agent_machine_offline');
  // The run may have been silent for minutes by the time the person has answered the question.
  if (runId && !shownRunId(session)) await askWhetherBusy(session, runtime);
  const stop = (activity: SessionActivity) =>
    stopRoomAgentTask({ ...session, activity }, daemonInstallationId, (...request) =>
      runtime.changeMachine((send) => send(...request, AT_ONCE), 'repeatable'),
    );
  const wasRunning = runId && (await finishBeforeSleep(stopRun({ runId, session }, runtime, stop)));
  if (!wasRunning) throw new Error('room_agent_no_active_task');
}

/**
 * Stops whatever the agent does in this session, also a run that has begun since the person was asked: after the agent
 * has left its room, no screen would show the run. Returns whether certainly nothing runs any more. Never fails.
 */
export async function endAgentRun(
  { runtime, sessions }: Pick<RoomAgentPorts, 'runtime' | 'sessions'>,
  sessionId: string,
): Promise<boolean> {
  try {
    await ensureMachinesLoaded();
    const session = sessionById(sessionId) ?? (await sessions.getSession(sessionId));
    if (!(await isAgentRunning(session, runtime))) return true;
    const runId = shownRunId(session);
    // Without an id, the agent has just got a message and is about to work.
    if (!runId) return false;
    await stopAgentRun(session, runId, runtime).catch(async (error) => {
      // This run has ended by itself. The agent may already be at the next one.
      const hasEnded = errorMessage(error) === 'room_agent_no_active_task';
      if (!hasEnded || (await isAgentRunning(session, runtime))) throw error;
    });
    return true;
  } catch (error) {
    // A session that the service does not know has no run.
    return isRefusal(error, 'NOT_FOUND');
  }
}
