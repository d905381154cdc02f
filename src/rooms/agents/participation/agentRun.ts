import { stopRoomAgentTask } from '@/agents/participation/stopRoomAgentTask';
import { contentsOfMessage } from '@/chat/sending/composerContents';
import { dropFromQueue } from '@/chat/sending/dropFromQueue';
import { readMachineQueue } from '@/chat/sending/machineQueue';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { isMachineAway, isMachineRefusal } from '@/model/machine/machineAnswer';
import { type ChatQueueEntry, queuedContent } from '@/model/message/chatMessage';
import { isQueued } from '@/model/message/deliveryState';
import {
  getSessionLiveActivity,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { useChatStore } from '@/model/stores/chatStore';
import { machineById } from '@/model/stores/machinesStore';
import { type SessionsStore, sessionById } from '@/model/stores/sessionsStore';
import { type AccountRuntime, accountRuntime } from '@/sync/account/accountRuntime';
import { askWhetherBusy, reachableDaemon } from '@/sync/account/askWhetherBusy';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { accessTo } from '@/sync/account/machineAccess';
import { ensureMachinesLoaded } from '@/sync/account/reloadMachines';
import { requestChatAbort } from '@/sync/outbound/durableSend';
import { AT_ONCE, type StopRuntime, stopRun } from '@/sync/outbound/stopRun';
import { finishBeforeSleep } from '@/sync/relay/urgentWork';

/** If the machine keeps a waiting message, the agent begins with it, and is stopped once more. */
const STOP_TRIES = 3;

/**
 * The store's copy of a loaded session, if there is one. Only this copy shows whether a run has begun or
 * ended since the session was loaded.
 */
export const liveSession = (loaded: Session, store?: SessionsStore): Session =>
  sessionById(loaded.id, store) ?? loaded;

/** The run that the panel of this agent shows, if there is one. */
export const shownRunId = (loaded: Session): string | undefined =>
  getSessionLiveActivity(liveSession(loaded))?.runId;

async function findSession(sessionId: string): Promise<Session> {
  await ensureMachinesLoaded();
  return sessionById(sessionId) ?? sessionAccountClient.getSession(sessionId);
}

/** Whether the agent works in this session. Null if the machine does not say. Fails if the session can't be read. */
export async function askWhetherWorking(sessionId: string): Promise<boolean | null> {
  const session = await findSession(sessionId);
  return !!shownRunId(session) || askWhetherBusy(session, accountRuntime);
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

/** "unreachable": the agent may go on as soon as its machine is back. "unconfirmed": trying again would not help. */
type RunEnd = 'stopped' | 'unreachable' | 'unconfirmed';

/**
 * Ends whatever the agent does in this session after it has left its room. The messages in its queue are removed first,
 * because the agent would begin with the next one as soon as its run is stopped. `noteWaiting` gets the texts of the
 * messages that are removed, before and after each attempt.
 *
 * `wasWorking`: whether the agent worked when it left; undefined if this is unknown. A machine that has just started says
 * that the agent is idle, and goes on with the agent's task later. So "idle" alone does not mean that nothing has to be
 * stopped.
 *
 * Never fails. Only "stopped" means that certainly nothing runs any more.
 */
export async function endAgentRun(
  { sessionId, wasWorking }: { sessionId: string; wasWorking?: boolean },
  noteWaiting: (texts: string[]) => Promise<void>,
): Promise<RunEnd> {
  const removed: string[] = [];
  try {
    const session = await findSession(sessionId);
    const { machineId, agentType, agentSessionId = null, workDir } = session;
    const daemonId = reachableDaemon(session);
    // An agent that did nothing when its machine went offline has not begun anything since. But if the agent worked, the
    // service may have forgotten its run.
    if (!daemonId && !wasWorking && !(await accountRuntime.readActivity(sessionId)))
      return 'stopped';
    if (!daemonId) return machineById(machineId) ? 'unreachable' : 'unconfirmed';
    const identity = personalSyncIdentity(daemonId);
    const chat = {
      sessionId,
      identity: () => identity,
      ...accessTo(() => machineId, accountRuntime),
    };

    for (let tries = 0; tries < STOP_TRIES; tries += 1) {
      const { pending, busy } = await readMachineQueue(chat);
      await noteWaiting([...removed, ...pending.map(textOf)]);
      let isEmpty = true;
      for (const entry of pending) {
        const status = await dropFromQueue(chat, entry);
        if (!status) removed.push(textOf(entry));
        else if (isQueued(status.state)) isEmpty = false;
      }
      if (busy !== false || wasWorking !== false || shownRunId(session)) {
        const params = { ...identity, sessionId, agentType, agentSessionId, workDir };
        await requestChatAbort((frame) => chat.change((send) => send(frame), 'repeatable'), params);
      }
      if (isEmpty) return 'stopped';
    }
    return 'unconfirmed';
  } catch (error) {
    // A session that the service does not know has no run.
    if (isRefusal(error, 'NOT_FOUND')) return 'stopped';
    const isRefused = isDenied(error) || (isMachineRefusal(error) && !isMachineAway(error));
    return isRefused ? 'unconfirmed' : 'unreachable';
  } finally {
    await noteWaiting(removed).catch(() => {});
  }
}

/** The text as the person has typed it, or the names of the files if there is none. */
function textOf(entry: ChatQueueEntry): string {
  const { text, attachments } = contentsOfMessage(queuedContent(entry));
  return text || attachments.map(({ name }) => name).join(', ');
}
