import { requireNativeModule } from 'expo';
import * as Notifications from 'expo-notifications';
import { keyedQueue } from '@/model/async/keyedQueue';
import { jpush } from './jpush';
import type { OpenedNotification, SystemPush } from './types';

export { jpush };

function readResponse({ notification }: Notifications.NotificationResponse): OpenedNotification {
  const { identifier, content } = notification.request;
  return { id: identifier || null, data: content.data };
}

const hasPermission = async () => (await Notifications.getPermissionsAsync()).status === 'granted';

interface ServerRegistration {
  setRegistrationInfoAsync(info: string): Promise<void>;
}

const stops = keyedQueue<'system'>();

export const systemPush: SystemPush = {
  hasPermission,

  async requestPermission() {
    Notifications.setNotificationHandler({
      handleNotification: async () => ({
        shouldShowBanner: false,
        shouldShowList: false,
        shouldPlaySound: false,
        shouldSetBadge: true,
      }),
    });
    if (await hasPermission()) return true;
    return (await Notifications.requestPermissionsAsync()).status === 'granted';
  },

  async getToken(projectId) {
    // A registration that begins while the last one is still being ended would end with it.
    await stops.idle();
    return (await Notifications.getExpoPushTokenAsync(projectId ? { projectId } : undefined)).data;
  },

  async stop() {
    jpush?.stop();
    const expo = requireNativeModule<ServerRegistration>('NotificationsServerRegistrationModule');
    await stops.run('system', () =>
      Promise.all([
        Notifications.unregisterForNotificationsAsync(),
        // Otherwise, Expo's library would register the phone again at the next start of the app. The library's own
        // function for this, `setAutoServerRegistrationEnabledAsync(false)`, fails on an iPhone.
        expo.setRegistrationInfoAsync('{}'),
      ]),
    );
  },

  onReceived(listener) {
    const subscription = Notifications.addNotificationReceivedListener(() => listener());
    return () => subscription.remove();
  },

  onOpened(listener) {
    const subscription = Notifications.addNotificationResponseReceivedListener((response) =>
      listener(readResponse(response)),
    );
    return () => subscription.remove();
  },

  takeLastOpened() {
    const response = Notifications.getLastNotificationResponse();
    if (!response) return null;
    Notifications.clearLastNotificationResponse();
    return readResponse(response);
  },

  setBadgeCount(count) {
    // On Android, Expo's library never sets the number to 0, so the icon would keep the last number, for
    // example on Huawei's phones. JPush can set 0.
    jpush?.setBadgeCount(count);
    return Notifications.setBadgeCountAsync(count);
  },
};
