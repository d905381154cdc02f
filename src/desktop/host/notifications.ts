import { router } from 'expo-router';
import {
  isDesktopNotificationNavigationRoute,
  routeOfTarget,
} from '@/desktop/notifications/notificationRoutes';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import { uncoverPage } from '@/desktop/window/navigation/openWorkers';
import { isAppSeen } from '@/platform/appState/seen';
import type { DesktopNotification } from '@/platform/desktopHost/bridge';
import { useAuthStore } from '@/service/sign-in/authStore';
import { openNotification } from '@/shell/push/openNotification';

let hasAsked = false;

/**
 * Waits for the next click, and then asks for the permission to show notifications: browsers allow this
 * question only after a click. Called when there is something to notify about, so that the person sees why
 * the browser asks.
 */
function requestPermissionAtNextClick(): void {
  if (hasAsked) return;
  hasAsked = true;
  document.addEventListener('pointerdown', () => void Notification.requestPermission(), {
    once: true,
  });
}

/**
 * Shows nothing while the person sees the window. A notification replaces an earlier one with the same target. About a
 * session, the new one alerts the person again. About a room it does not, because a busy room has many messages.
 */
export async function showNotification({
  title,
  body,
  target,
}: DesktopNotification): Promise<void> {
  if (typeof Notification === 'undefined') return;
  if (Notification.permission === 'default') requestPermissionAtNextClick();
  if (Notification.permission !== 'granted' || isAppSeen()) return;
  const accountId = useAuthStore.getState().user?.id;
  const notification = new Notification(title, {
    body,
    tag: `${target.kind}:${target.id}`,
    renotify: target.kind === 'session',
    // TypeScript doesn't know `renotify`.
  } as NotificationOptions);
  notification.onclick = () => {
    notification.close();
    window.focus();
    const route = routeOfTarget(target);
    if (!isDesktopNotificationNavigationRoute(route)) return;
    if (useAuthStore.getState().user?.id !== accountId) {
      uncoverPage(route);
      // Waits for the next sign-in, and then finds out whether that account may see the target.
      void openNotification({ [`${target.kind}Id`]: target.id });
      return;
    }
    desktopNavigationGuard.request(() => {
      uncoverPage(route);
      router.navigate(route);
    });
  };
}
