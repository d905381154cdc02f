import * as Notifications from 'expo-notifications';
import JPushModule from 'jpush-react-native';
import { NativeModules, Platform } from 'react-native';
import type { JPush, OpenedNotification, SystemPush } from './types';

function readResponse({ notification }: Notifications.NotificationResponse): OpenedNotification {
  const { identifier, content } = notification.request;
  return { id: identifier || null, data: content.data };
}

export const systemPush: SystemPush = {
  async requestPermission() {
    Notifications.setNotificationHandler({
      handleNotification: async () => ({
        shouldShowBanner: false,
        shouldShowList: false,
        shouldPlaySound: false,
        shouldSetBadge: true,
      }),
    });
    if ((await Notifications.getPermissionsAsync()).status === 'granted') return true;
    return (await Notifications.requestPermissionsAsync()).status === 'granted';
  },

  async getToken(projectId) {
    return (await Notifications.getExpoPushTokenAsync(projectId ? { projectId } : undefined)).data;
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

  setBadgeCount: (count) => Notifications.setBadgeCountAsync(count),
};

const linkedJPush: JPush = {
  start(settings) {
    JPushModule.setLoggerEnable(false);
    JPushModule.init(settings);
  },

  getRegistrationId: () =>
    new Promise((resolve) =>
      JPushModule.getRegistrationID(({ registerID }) => resolve(registerID ?? '')),
    ),

  onOpened(listener) {
    const hear: Parameters<typeof JPushModule.addNotificationListener>[0] = (event) => {
      if (event.notificationEventType === 'notificationOpened') listener(event.extras ?? {});
    };
    JPushModule.addNotificationListener(hear);
    return () => JPushModule.removeListener(hear);
  },
};

/** For Android only: package.json keeps its native half out of the iOS build. */
export const jpush: JPush | null =
  Platform.OS === 'android' && NativeModules.JPushModule ? linkedJPush : null;
