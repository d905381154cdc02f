import { stopRoomAgentTask } from '@/agents/participation/stopRoomAgentTask';
import { getSessionLiveActivity, type Session } from '@/model/session/session';
import { useChatStore } from '@/model/stores/chatStore';
import { machineById } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { AccountRuntime } from '@/sync/account/accountRuntime';

const STOP_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/**
 * The store's copy of a loaded session, if there is one. Only this copy shows whether a run has begun or
 * ended since the session was loaded.
 */
export const liveSession = (loaded: Session, { sessions } = useSessionsStore.getState()): Session =>
  sessions.find(({ id }) => id === loaded.id) ?? loaded;

/** The id of the machine's daemon. Null or undefined if the machine is offline or unknown. */
export function reachableDaemon({ machineId }: Session) {
  const machine = machineById(machineId);
  return machine?.online ? machine.daemonInstallationId : null;
}

export function isAgentRunning(session: Session): boolean {
  const chat = useChatStore.getState();
  const runsInChat = chat.sessionId === session.id && chat.runPhase !== 'idle';
  return runsInChat || !!getSessionLiveActivity(liveSession(session));
}

/** Rejects with "room_agent_machine_offline", "room_agent_no_active_task" or the machine's error. */
export async function stopAgentRun(
  loaded: Session,
  { changeMachine }: Pick<AccountRuntime, 'changeMachine'>,
): Promise<void> {
  const session = liveSession(loaded);
  const daemonId = reachableDaemon(session);
  if (!daemonId) throw new Error('room_agent_machine_offline');
  await stopRoomAgentTask(session, daemonId, (...request) =>
    changeMachine((send) => send(...request, STOP_TIMEOUTS), 'repeatable'),
  );
}
