import { subscribeNativeBadgeRequests } from '@/model/account/badgeRequests';
import { errorMessage } from '@/model/failure/errorMessage';
import { endAll } from '@/model/screen/whenever';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { os } from '@/platform/os';
import { systemPush } from '@/platform/push';
import { subscribeSessionUnreadCounts } from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import { createBadgeSyncScheduler } from '@/shell/badge/badgeSyncScheduler';
import { countUnreadForIcon } from '@/shell/badge/unreadSummary';
import { db } from '@/storage/database/db';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

async function countUnread(): Promise<number> {
  // At the app's start, waits until the lists have been loaded from the database.
  await getSyncEngine()?.storedListsShown();
  const sessions = await db.getPossiblyUnreadSessions();
  const rooms = getRoomListSnapshot(useAuthStore.getState().user?.id)?.rooms ?? [];
  return countUnreadForIcon(sessions, rooms);
}

const scheduler = createBadgeSyncScheduler(async () => {
  const count = await countUnread().catch(() => 0);
  const details = { platform: os, count };
  try {
    const applied = await systemPush.setBadgeCount(count);
    if (!applied) console.warn('[push] native badge update was rejected', details);
  } catch (error) {
    console.warn('[push] native badge update failed', { ...details, error: errorMessage(error) });
  }
  return count;
});

/** Updates the number on the app's icon at once, and returns the number. */
export const syncNativeBadgeCount = scheduler.runNow;

/**
 * Updates the number on the app's icon whenever something is read or becomes unread. The returned function
 * stops this.
 */
export const keepIconBadgeUpToDate = (): (() => void) =>
  endAll(
    subscribeNativeBadgeRequests(scheduler.schedule),
    subscribeSessionUnreadCounts(() => scheduler.schedule()),
    subscribeRoomListSnapshots(() => scheduler.schedule()),
  );
