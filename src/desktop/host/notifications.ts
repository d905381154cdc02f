import { router } from 'expo-router';
import {
  isDesktopNotificationNavigationRoute,
  routeOfTarget,
} from '@/desktop/notifications/notificationRoutes';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import type { DesktopNotification } from '@/platform/desktopHost/bridge';

let hasAsked = false;

/** A browser lets a page ask only during a press, and a person is asked once there is a reason. */
function askAtNextPress(): void {
  if (hasAsked) return;
  hasAsked = true;
  document.addEventListener('pointerdown', () => void Notification.requestPermission(), {
    once: true,
  });
}

/** Tells only somebody who is not looking: whoever has the window in front sees it there. */
export async function showNotification({
  title,
  body,
  target,
}: DesktopNotification): Promise<void> {
  if (typeof Notification === 'undefined') return;
  if (Notification.permission === 'default') askAtNextPress();
  if (Notification.permission !== 'granted' || document.hasFocus()) return;
  const notification = new Notification(title, { body, tag: `${target.kind}:${target.id}` });
  notification.onclick = () => {
    notification.close();
    window.focus();
    const route = routeOfTarget(target);
    if (!isDesktopNotificationNavigationRoute(route)) return;
    desktopNavigationGuard.request(() => router.navigate(route));
  };
}
