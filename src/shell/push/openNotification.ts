import { create } from 'zustand';
import { delay } from '@/model/async/delay';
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

interface PendingNavigation {
  target: NotificationTarget | null;
  /** The screens to show. Null while the session is being looked up. */
  state: NotificationNavigationState | null;
}

/**
 * The notification that was opened last, until the navigator has shown its screens, or until the person has
 * opened another screen.
 */
export const usePendingNavigation = create<PendingNavigation>(() => ({
  target: null,
  state: null,
}));

export const endPendingNavigation = () =>
  usePendingNavigation.setState({ target: null, state: null });

const accountId = () => useAuthStore.getState().user?.id;
const unknown = () => undefined;

interface Opened {
  target: NotificationTarget;
  /**
   * The account that was signed in when the notification was opened. If nobody was signed in, the
   * notification is shown to whoever signs in next.
   */
  accountId: string | undefined;
}

/** The notification that is opened after the next sign-in. */
let waiting: Opened | null = null;
/** The notification that was opened last while somebody was signed in. */
let latest: (Opened & { at: number }) | null = null;

/**
 * At the start of the app, the service may take this long to report that the stored sign-in has expired:
 * the time for a request and a renewal of the token.
 */
const SIGN_IN_CHECK_MS = 30_000;

/** If a session isn't found within this time, its chat opens without the project's page beneath it. */
const LOOKUP_MS = 1000;

async function findSession(sessionId: string): Promise<Session | undefined> {
  return (
    useSessionsStore.getState().sessions.find(({ id }) => id === sessionId) ??
    (await db.getSession(sessionId).catch(unknown)) ??
    (await sessionAccountClient.getSession(sessionId).catch(unknown))
  );
}

/**
 * Shows the target of a notification, unless the person opens another notification or another screen
 * meanwhile. If nobody is signed in, the notification waits.
 */
export async function openNotification(target: NotificationTarget): Promise<void> {
  const { roomId, sessionId } = target;
  if (!roomId && !sessionId) return;
  const opened = { target, accountId: accountId(), at: performance.now() };
  waiting = opened.accountId ? null : opened;
  if (!opened.accountId) return;
  latest = opened;
  usePendingNavigation.setState({ target, state: null });
  const session =
    !roomId && sessionId
      ? await Promise.race([findSession(sessionId), delay(LOOKUP_MS).then(unknown)])
      : undefined;
  const isWanted = usePendingNavigation.getState().target === target;
  if (!isWanted || accountId() !== opened.accountId) return;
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
 * Called when the person was signed out. If a notification was opened shortly before, it is opened again
 * after the next sign-in, because the stored sign-in had probably expired already.
 */
export function restoreRecentNotification(): void {
  if (latest && performance.now() - latest.at < SIGN_IN_CHECK_MS) waiting ??= latest;
  latest = null;
  endPendingNavigation();
}
