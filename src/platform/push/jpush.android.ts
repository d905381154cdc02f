import JPushModule from 'jpush-react-native';
import { NativeModules } from 'react-native';
import type { JPush } from './types';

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

export const jpush: JPush | null = NativeModules.JPushModule ? linkedJPush : null;
