import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import { errorMessage } from '@/model/failure/errorMessage';
import { type AppActivity, subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import { jpush, systemPush } from '@/platform/push';
import type { OpenedNotification } from '@/platform/push/types';
import { PUSH_PROVIDER } from '@/service/settings';
import { syncNativeBadgeCount } from '@/shell/badge/appIconBadge';
import { readNotificationTarget } from '@/shell/push/notificationTarget';
import { openNotification } from '@/shell/push/openNotification';
import {
  getSystemPushToken,
  registerJPushToken,
  registerProvider,
  requestNativePushPermission,
} from '@/shell/push/pushTokens';

const register = (provider: string, token: string): Promise<void> =>
  registerProvider(provider, os, token).then(
    () => console.info(`[push] registered ${provider} provider`),
    (error) => console.warn(`[push] failed to register ${provider} provider`, errorMessage(error)),
  );

function listenToSystem(): (() => void)[] {
  const handled = new Set<string>();

  // The system can report the notification that started the app twice. It is opened only once.
  function open({ id, data }: OpenedNotification): void {
    if (id && handled.has(id)) return;
    if (id) handled.add(id);
    scheduleNativeBadgeSync();
    const target = readNotificationTarget(data);
    console.info('[push] notification opened', {
      id,
      hasSessionId: !!target.sessionId,
      hasRoomId: !!target.roomId,
    });
    void openNotification(target);
  }

  const launching = systemPush.takeLastOpened();
  if (launching) open(launching);

  return [
    systemPush.onReceived(() => scheduleNativeBadgeSync()),
    systemPush.onOpened((notification) => {
      // Removes the notification from the system, which would report it again after the next renewal of the
      // access token.
      systemPush.takeLastOpened();
      open(notification);
    }),
    subscribeAppActivity((activity) => {
      if (activity === 'active') scheduleNativeBadgeSync(0);
    }),
  ];
}

/**
 * Opens notifications that arrive through JPush. The app must listen even while nobody is signed in, because
 * JPush, unlike the system, doesn't keep an opened notification until somebody listens.
 */
export function listenToJPush(): () => void {
  if (!jpush) return () => {};
  return jpush.onOpened((extras) => void openNotification(readNotificationTarget(extras)));
}

/**
 * Registers the phone for both push channels, the system's and JPush, and listens to them. Called for each
 * new access token. The returned function ends the listening, but registrations that have begun are still
 * sent.
 */
export function startPush(onToken: (token: string) => void): () => void {
  let active = true;
  const subscriptions = [...listenToSystem(), listenToJPush()];

  async function registerSystem(): Promise<void> {
    const token = await getSystemPushToken();
    if (!token) return;
    if (active) onToken(token);
    await register(PUSH_PROVIDER, token);
  }

  async function registerJPush(): Promise<void> {
    const id = await registerJPushToken();
    if (id) await register('jpush', id);
    else await registerProvider('jpush', os, null).catch(() => {});
  }

  let isRegistered = false;
  async function registerChannels(): Promise<void> {
    if (isRegistered) return;
    isRegistered = true;
    // Many phones in China cannot reach the system's push service, which may then never answer. JPush and
    // the icon do not wait for it.
    void registerSystem();
    await registerJPush();
    await syncNativeBadgeCount();
  }
  async function askAndRegister(): Promise<void> {
    if (await requestNativePushPermission()) await registerChannels();
    else console.warn('[push] native notification permission denied');
  }
  void askAndRegister();

  // The person may have allowed notifications in the system's settings, and now returns to the app.
  async function registerOnceAllowed(activity: AppActivity): Promise<void> {
    if (activity !== 'active' || isRegistered) return;
    if (await systemPush.hasPermission().catch(() => false)) await registerChannels();
  }
  subscriptions.push(subscribeAppActivity(registerOnceAllowed));

  return () => {
    active = false;
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}
