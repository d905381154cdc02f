import { expect, test, vi } from 'vitest';
import { jpush, systemPush } from './index.native';

/** The phone's push libraries, with their unanswered requests. An earlier run of the app has stopped JPush. */
const phone = vi.hoisted(() => ({
  googleToken: 'old',
  isJPushStopped: true,
  isJPushConnected: false,
  reportFromJPush(_event: { command: number }) {},
  requests: [] as (() => void)[],
  async answer() {
    await new Promise(setImmediate);
    for (const finish of phone.requests.splice(0)) finish();
    await new Promise(setImmediate);
  },
}));

vi.mock('react-native', () => ({ NativeModules: { JPushModule: {} } }));
vi.mock('./jpush', () => import('./jpush.android'));
vi.mock('jpush-react-native', () => ({
  default: {
    setLoggerEnable() {},
    setBackgroundEnable() {},
    setBadge() {},
    addCommandEventListener(listener: typeof phone.reportFromJPush) {
      phone.reportFromJPush = listener;
    },
    init() {
      // If the library is stopped when it first connects, it stops once more, without a report.
      if (!phone.isJPushConnected && phone.isJPushStopped) {
        phone.isJPushStopped = false;
        phone.requests.push(() => {
          phone.isJPushStopped = true;
        });
      }
      phone.isJPushConnected = true;
    },
    resumePush() {
      phone.isJPushStopped = false;
    },
    stopPush() {
      phone.requests.push(() => {
        phone.isJPushStopped = true;
        phone.reportFromJPush({ command: 2007 });
      });
    },
  },
}));
vi.mock('expo', () => ({
  requireNativeModule: () => ({ setRegistrationInfoAsync: async () => {} }),
}));
vi.mock('expo-notifications', () => ({
  async getExpoPushTokenAsync() {
    phone.googleToken ||= 'new';
    return { data: phone.googleToken };
  },
  unregisterForNotificationsAsync: () =>
    new Promise<void>((resolve) => {
      phone.requests.push(() => {
        phone.googleToken = '';
        resolve();
      });
    }),
}));

function signIn(): Promise<string> {
  jpush?.start({ appKey: 'key', channel: 'official', production: true });
  return systemPush.getToken();
}

test('a sign-out ends the notifications, but not those of a person who signs in before the push services have answered', async () => {
  await signIn();
  await phone.answer();
  expect(phone).toMatchObject({ isJPushStopped: false, googleToken: 'old' });

  void systemPush.stop();
  const token = signIn();
  await phone.answer();
  expect(await token).toBe('new');
  expect(phone).toMatchObject({ isJPushStopped: false, googleToken: 'new' });

  void systemPush.stop();
  await phone.answer();
  expect(phone).toMatchObject({ isJPushStopped: true, googleToken: '' });
});
