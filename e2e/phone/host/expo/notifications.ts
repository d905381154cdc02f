import type { PhonePlatform, PushedNotification } from '../../phone';
import type { System } from '../system';
import type { Parts } from './expoModules';
import { GRANTED } from './permissions';

/** The system's data about a notification that the person has pressed. */
const response = (platform: PhonePlatform, { id, data }: PushedNotification) => ({
  actionIdentifier: 'expo.modules.notifications.actions.DEFAULT',
  notification: {
    date: Date.now(),
    request: {
      identifier: id,
      trigger: { type: 'push' },
      content: {
        title: null,
        subtitle: null,
        body: null,
        ...(platform === 'android' ? { dataString: JSON.stringify(data) } : { data }),
      },
    },
  },
});

export function notifications(
  platform: PhonePlatform,
  system: System,
  pressed?: PushedNotification,
) {
  let last = pressed ? response(platform, pressed) : null;
  const nothing = () => {};
  const parts: Record<string, Parts> = {
    ExpoNotificationsEmitter: {
      getLastNotificationResponse: () => last,
      clearLastNotificationResponse() {
        last = null;
      },
    },
    ExpoNotificationPermissionsModule: {
      getPermissionsAsync: () => GRANTED,
      requestPermissionsAsync: () => GRANTED,
    },
    ExpoBadgeModule: {
      getBadgeCountAsync: () => system.badge,
      setBadgeCountAsync(count: number) {
        system.badge = count;
        return true;
      },
    },
    ExpoPushTokenManager: {
      getDevicePushTokenAsync() {
        system.receivesPushes = true;
        return 'device-token';
      },
      unregisterForNotificationsAsync() {
        system.receivesPushes = false;
      },
    },
    NotificationsServerRegistrationModule: {
      getInstallationIdAsync: () => 'installation',
      getRegistrationInfoAsync: () => null,
      setRegistrationInfoAsync(info: string | null) {
        if (platform === 'ios' && info === null) throw new Error("Cannot cast 'null' to String");
      },
    },
    ExpoNotificationsHandlerModule: { handleNotificationAsync: nothing },
  };
  return {
    parts,
    press(notification: PushedNotification) {
      last = response(platform, notification);
      return last;
    },
  };
}
