import { create } from 'zustand';
import { delay } from '@/model/async/delay';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { Session } from '@/model/session/session';
import { getRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { sessionById } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  buildNotificationNavigationState,
  type NotificationNavigationState,
  type NotificationTarget,
} from '@/shell/push/notificationTarget';
import { rememberMobileRootTab } from '@/shell/tabs/rootTabPreference';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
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
 * Whether somebody has signed in since the app was started. Any notification may then be for the person who was
 * signed in before.
 */
let hasNewAccount = false;

/**
 * At the start of the app, the service may take this long to report that the stored sign-in has expired:
 * the time for a request and a renewal of the token.
 */
const SIGN_IN_CHECK_MS = 30_000;

/** If a session isn't found within this time, its chat opens without the project's page beneath it. */
const LOOKUP_MS = 1000;

async function findStored(sessionId: string): Promise<Session> {
  const session = await db.getSession(sessionId);
  if (!session) throw new Error('The session is not stored on this device');
  return session;
}

async function findSession(sessionId: string): Promise<Session | undefined> {
  const listed = sessionById(sessionId);
  if (listed) return listed;
  // When a notification starts the app, the database needs time to open. So the service is asked meanwhile.
  return Promise.any([findStored(sessionId), sessionAccountClient.getSession(sessionId)]).catch(
    unknown,
  );
}

/** Whether the service doesn't let the signed-in person see the target. */
const isRefused = ({ roomId, sessionId = '' }: NotificationTarget): Promise<boolean> =>
  (roomId ? roomAccountClient.getRoom(roomId) : sessionAccountClient.getSession(sessionId)).then(
    () => false,
    (error) => isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'NOT_FOUND'),
  );

const isListed = (roomId: string | undefined): boolean =>
  !!getRoomListSnapshot(accountId())?.rooms.some(({ id }) => id === roomId);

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
  const isForOthers = hasNewAccount && !session && !isListed(roomId) && (await isRefused(target));
  const isWanted = usePendingNavigation.getState().target === target;
  if (!isWanted || accountId() !== opened.accountId) return;
  if (isForOthers) return endPendingNavigation();
  rememberMobileRootTab(opened.accountId, roomId ? 'rooms' : 'projects');
  usePendingNavigation.setState({ state: buildNotificationNavigationState(target, session) });
}

function openWaitingNotification(): void {
  const opened = waiting;
  waiting = null;
  if (opened && (opened.accountId ?? accountId()) === accountId()) {
    void openNotification(opened.target);
  }
}

/**
 * If a notification was opened shortly before the sign-out, it is opened again after the next sign-in, because
 * the stored sign-in had probably expired already.
 */
function restoreRecentNotification(): void {
  if (latest && performance.now() - latest.at < SIGN_IN_CHECK_MS) waiting ??= latest;
  latest = null;
  endPendingNavigation();
}

/**
 * Opens waiting notifications after each sign-in, until the returned function is called. Call this after the
 * stored sign-in was read, which doesn't count as a new one.
 */
export const openNotificationsAfterSignIn = (): (() => void) =>
  useAuthStore.subscribe(({ user }, before) => {
    if (user?.id === before.user?.id) return;
    if (!user) return restoreRecentNotification();
    hasNewAccount = true;
    openWaitingNotification();
  });
