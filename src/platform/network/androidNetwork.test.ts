import { expect, test, vi } from 'vitest';
import { getNetworkReport, subscribeNetwork } from './index.native';

const phone = vi.hoisted(() => ({
  activity: 'active',
  isConnected: true,
  changeActivity(_activity: string) {},
  changeNetwork(_state: object) {},
}));
const networkState = () => ({ type: phone.isConnected ? 'WIFI' : 'NONE', ...phone });
vi.mock('@/platform/os', () => ({ os: 'android' }));
vi.mock('@/platform/appState', () => ({
  getAppActivity: () => phone.activity,
  subscribeAppActivity: (listener: typeof phone.changeActivity) => {
    phone.changeActivity = listener;
  },
}));
vi.mock('expo-network', () => ({
  getNetworkStateAsync: async () => networkState(),
  addNetworkStateListener: (listener: typeof phone.changeNetwork) => {
    phone.changeNetwork = listener;
  },
}));

function move(activity: string) {
  phone.activity = activity;
  phone.changeActivity(activity);
}

function connect(isConnected: boolean) {
  phone.isConnected = isConnected;
  phone.changeNetwork(networkState());
}

test('a lost network is reported only if it is still lost some time after the app has become active', async () => {
  vi.useFakeTimers();
  const reported: unknown[] = [];
  await getNetworkReport();
  subscribeNetwork(({ isConnected }) => reported.push(isConnected));

  move('background');
  connect(false);
  move('active');
  // Android still blocks the network, and will not report when the block ends. A screen that opens now and
  // asks must not be told that the network is lost.
  expect(await getNetworkReport()).toEqual({ isConnected: true });
  phone.isConnected = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(reported).toEqual([]);

  move('background');
  connect(false);
  move('active');
  await vi.advanceTimersByTimeAsync(2000);
  expect([reported, await getNetworkReport()]).toEqual([[false], { isConnected: false }]);
  connect(true);
  expect(reported).toEqual([false, true]);
});
