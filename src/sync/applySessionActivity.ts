import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import { sessionById, useSessionsStore } from '@/model/stores/sessionsStore';
import { toMs } from '@/model/text/time';
import { toServiceTime } from '@/service/http/serviceClock';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/**
 * Shows and stores that something has just happened in a session, such as a message of the user. `deviceTime` says
 * when, by this device's clock. This time is converted, because it will be compared with times of the machine.
 */
export function applySessionActivity(
  sessionId: string,
  deviceTime: string,
  preview?: string,
  { markRead = false, userMessage = false } = {},
): void {
  const at = new Date(toServiceTime(toMs(deviceTime))).toISOString();
  const listed = () => sessionById(sessionId);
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
