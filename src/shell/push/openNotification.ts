import { create } from 'zustand';
import { currentOnly } from '@/model/async/currentOnly';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  buildNotificationNavigationState,
  type NotificationNavigationState,
  type NotificationTarget,
} from '@/shell/push/notificationTarget';
import { rememberMobileRootTab } from '@/shell/tabs/rootTabPreference';
import { db } from '@/storage/database/db';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';

/** The screens of the notification that was opened last, until the navigator can show them. */
export const usePendingNavigation = create<{ state: NotificationNavigationState | null }>(() => ({
  state: null,
}));

const accountId = () => useAuthStore.getState().user?.id;
const openings = currentOnly(accountId);
const unknown = () => undefined;

interface Opened {
  target: NotificationTarget;
  /**
   * The account that was signed in when the notification was opened. If nobody was signed in, the
   * notification is shown to whoever signs in next.
   */
  accountId: string | undefined;
}

/** The notification that was opened last, until it has been shown. */
let waiting: Opened | null = null;
let shown: (Opened & { at: number }) | null = null;

/**
 * At the start of the app, the service may take this long to report that the stored sign-in has expired:
 * the time for a request and a renewal of the token.
 */
const SIGN_IN_CHECK_MS = 30_000;

async function findSession(sessionId: string): Promise<Session | undefined> {
  return (
    useSessionsStore.getState().sessions.find(({ id }) => id === sessionId) ??
    (await db.getSession(sessionId).catch(unknown)) ??
    (await sessionAccountClient.getSession(sessionId).catch(unknown))
  );
}

/**
 * Shows the target of a notification, unless another notification is opened meanwhile. If nobody is signed
 * in, the notification waits.
 */
export async function openNotification(
  target: NotificationTarget,
  isWanted: () => boolean = () => true,
): Promise<void> {
  const { roomId, sessionId } = target;
  if (!roomId && !sessionId) return;
  const opened = { target, accountId: accountId() };
  waiting = opened;
  if (!opened.accountId) return;
  const isLatest = openings.begin();
  const session = !roomId && sessionId ? await findSession(sessionId) : undefined;
  if (!isLatest()) return;
  waiting = null;
  if (!isWanted()) return;
  shown = { ...opened, at: performance.now() };
  rememberMobileRootTab(opened.accountId, roomId ? 'rooms' : 'projects');
  usePendingNavigation.setState({ state: buildNotificationNavigationState(target, session) });
}

export function openWaitingNotification(): void {
  const opened = waiting;
  waiting = null;
  if (opened && (opened.accountId ?? accountId()) === accountId()) {
    void openNotification(opened.target);
  }
}

/**
 * Called when the person was signed out. If a notification was shown shortly before, it is shown again
 * after the next sign-in, because the stored sign-in had probably expired already.
 */
export function restoreRecentNotification(): void {
  if (shown && performance.now() - shown.at < SIGN_IN_CHECK_MS) waiting ??= shown;
  shown = null;
}
