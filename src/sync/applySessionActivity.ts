import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/** Shows and stores that something has just happened in a session, such as a message of the user. */
export function applySessionActivity(
  sessionId: string,
  at: string,
  preview?: string,
  { markRead = false, userMessage = false } = {},
): void {
  const listed = () => useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);
  const before = listed();
  useSessionsStore.getState().applyActivity(sessionId, at, preview, {
    ...(markRead && { lastReadAt: at }),
    ...(userMessage && { userMessageAt: at }),
  });
  const after = listed();
  if (!after || after === before) return;
  getSyncEngine()
    ?.persistSession(after)
    .then(
      () => markRead && scheduleNativeBadgeSync(),
      () => {},
    );
}
