import type { ChatSession } from '@/chat/session/chatSession';
import { singleFlight } from '@/model/async/singleFlight';
import { payloadOf } from '@/model/machine/machineAnswer';
import type { accountRuntime } from '@/sync/account/accountRuntime';

interface SessionRefreshPorts {
  runtime: Pick<typeof accountRuntime, 'requestMachine'>;
  /** Syncs the account's data with the service. */
  reconcile(): Promise<unknown>;
  showOutcome(outcome: keyof typeof REFRESH_OUTCOMES): void;
}

/** The type of the toast for each outcome. */
export const REFRESH_OUTCOMES = {
  refresh_session_success: 'success',
  refresh_session_cloud_success: 'success',
  refresh_session_failed: 'error',
} as const;

const WAITS = { connectTimeoutMs: 5000, responseTimeoutMs: 90_000 };

/**
 * Makes the machine read the session again. If that fails, the service's copy is fetched. A second call
 * during a refresh does not start another refresh.
 */
export function createSessionRefresh(chat: ChatSession, ports: SessionRefreshPorts) {
  async function askMachine(): Promise<void> {
    const { session } = chat.getState();
    const identity = chat.identity();
    if (!session || !identity) throw new Error('Not connected');
    const { machineId, agentType, agentSessionId = null, workDir } = session;
    const params = { ...identity, sessionId: chat.sessionId, agentType, agentSessionId, workDir };
    payloadOf(await ports.runtime.requestMachine(machineId, 'session.refresh', params, WAITS));
  }

  return singleFlight(async () => {
    try {
      await askMachine();
      ports.showOutcome('refresh_session_success');
    } catch {
      await ports.reconcile().then(
        () => ports.showOutcome('refresh_session_cloud_success'),
        () => ports.showOutcome('refresh_session_failed'),
      );
    }
  });
}
