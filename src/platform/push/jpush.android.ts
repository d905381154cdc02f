import JPushModule from 'jpush-react-native';
import { NativeModules } from 'react-native';
import type { JPush } from './types';

/** The event with which JPush reports that it has stopped. */
const STOPPED = 2007;

let isStarted = false;

const linkedJPush: JPush = {
  start(settings) {
    JPushModule.setLoggerEnable(false);
    // By default, JPush disconnects while the app is in the background, and no notification arrives then.
    JPushModule.setBackgroundEnable(true);
    // JPush may still be stopped since an earlier sign-out. If it is resumed only after `init`, it stops again.
    JPushModule.resumePush();
    JPushModule.init(settings);
    isStarted = true;
  },

  stop() {
    if (!isStarted) return;
    // While JPush is stopped, it doesn't change the icon's number.
    linkedJPush.setBadgeCount(0);
    isStarted = false;
    JPushModule.stopPush();
  },

  getRegistrationId: () =>
    new Promise((resolve) =>
      JPushModule.getRegistrationID(({ registerID }) => resolve(registerID ?? '')),
    ),

  setBadgeCount(count) {
    if (isStarted) JPushModule.setBadge({ badge: count, appBadge: count });
  },

  onOpened(listener) {
    const handle: Parameters<typeof JPushModule.addNotificationListener>[0] = (event) => {
      if (event.notificationEventType === 'notificationOpened') listener(event.extras ?? {});
    };
    JPushModule.addNotificationListener(handle);
    return () => JPushModule.removeListener(handle);
  },
};

if (NativeModules.JPushModule) {
  // JPush stops only when its server has answered. Somebody else may have signed in by then.
  JPushModule.addCommandEventListener(({ command }) => {
    if (command === STOPPED && isStarted) JPushModule.resumePush();
  });
}

/** Null in an app that was built without a key for JPush, and so does not contain it. */
export const jpush: JPush | null = NativeModules.JPushModule ? linkedJPush : null;
