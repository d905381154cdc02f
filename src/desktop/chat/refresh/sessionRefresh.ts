import type { ChatSession } from '@/chat/session/chatSession';
import { singleFlight } from '@/model/async/singleFlight';
import type { refreshSession } from '@/sync/account/refreshSession';

interface SessionRefreshPorts {
  refreshSession: typeof refreshSession;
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

/**
 * Makes the machine read the session again. If that fails, the service's copy is fetched. A second call
 * during a refresh does not start another refresh.
 */
export function createSessionRefresh(
  chat: Pick<ChatSession, 'getState'>,
  { refreshSession, reconcile, showOutcome }: SessionRefreshPorts,
) {
  return singleFlight(async () => {
    const { session } = chat.getState();
    try {
      if (!session) throw new Error('No session');
      await refreshSession(session);
      showOutcome('refresh_session_success');
    } catch {
      await reconcile().then(
        () => showOutcome('refresh_session_cloud_success'),
        () => showOutcome('refresh_session_failed'),
      );
    }
  });
}
