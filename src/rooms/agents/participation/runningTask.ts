import { stopRoomAgentTask } from '@/agents/participation/stopRoomAgentTask';
import { getSessionLiveActivity, type Session } from '@/model/session/session';
import { useChatStore } from '@/model/stores/chatStore';
import { heldMachine } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { AccountRuntime } from '@/sync/account/accountRuntime';

const STOP_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/** Runs begin and end without a reload of the panel, so the store knows better than the snapshot. */
export const liveSession = (loaded: Session, { sessions } = useSessionsStore.getState()): Session =>
  sessions.find(({ id }) => id === loaded.id) ?? loaded;

/** Null or undefined while the session's machine cannot be asked. */
export function reachableDaemon({ machineId }: Session) {
  const machine = heldMachine(machineId);
  return machine?.online ? machine.daemonInstallationId : null;
}

export function isAgentRunning(session: Session): boolean {
  const chat = useChatStore.getState();
  const runsInChat = chat.sessionId === session.id && chat.runPhase !== 'idle';
  return runsInChat || !!getSessionLiveActivity(liveSession(session));
}

/** Fails with "room_agent_machine_offline", "room_agent_no_active_task", or as the machine does. */
export async function stopRunningTask(
  loaded: Session,
  { requestMachine }: Pick<AccountRuntime, 'requestMachine'>,
): Promise<void> {
  const session = liveSession(loaded);
  const daemonId = reachableDaemon(session);
  if (!daemonId) throw new Error('room_agent_machine_offline');
  await stopRoomAgentTask(session, daemonId, (...request) =>
    requestMachine(...request, STOP_TIMEOUTS),
  );
}
