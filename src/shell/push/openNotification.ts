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

/** The screens of the notification opened last, until the navigator is able to show them. */
export const usePendingNavigation = create<{ state: NotificationNavigationState | null }>(() => ({
  state: null,
}));

const accountId = () => useAuthStore.getState().user?.id;
const openings = currentOnly(accountId);
const unknown = () => undefined;

interface Opened {
  target: NotificationTarget;
  /** Who was signed in then. Without one, it leads whoever signs in next. */
  accountId: string | undefined;
}

/** The notification opened last, for as long as no account has been led to it. */
let waiting: Opened | null = null;
let shown: (Opened & { at: number }) | null = null;

/** A stored sign-in may have expired: the service's word on it takes a request and a renewal. */
const SIGN_IN_IN_DOUBT_MS = 30_000;

async function findSession(sessionId: string): Promise<Session | undefined> {
  return (
    useSessionsStore.getState().sessions.find(({ id }) => id === sessionId) ??
    (await db.getSession(sessionId).catch(unknown)) ??
    (await sessionAccountClient.getSession(sessionId).catch(unknown))
  );
}

/** Leads to the target, unless a later notification overtakes it. Signed out, it has to wait. */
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

/** For the end of a sign-in: a notification that has only just been shown waits for the next. */
export function takeBackNotification(): void {
  if (shown && performance.now() - shown.at < SIGN_IN_IN_DOUBT_MS) waiting ??= shown;
  shown = null;
}
