import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';
import { delay } from '@/model/async/delay';
import { createEventBus } from '@/model/screen/eventBus';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { NetworkReport } from '.';

/** So late Android may let an app that has come to the front use the network again. */
const LET_IN_MS = 2000;

const changes = createEventBus<NetworkReport>('network changed');
let latest: string | undefined;

const nameOf = ({ type, isConnected }: NetworkState) => `${type} ${isConnected}`;
const reportOf = (state: NetworkState): NetworkReport => ({
  isConnected: state.isConnected ?? null,
});

export async function getNetworkReport(): Promise<NetworkReport> {
  const state = await getNetworkStateAsync();
  latest ??= nameOf(state);
  return reportOf(state);
}

/**
 * Android keeps an app in the background from the network, and reports the network as lost. It does not
 * report that the app may use it again.
 */
const isKeptOut = () => os === 'android' && getAppActivity() === 'background';

/** Android also reports every change of the signal's strength. */
function take(state: NetworkState): void {
  if (nameOf(state) === latest || (!state.isConnected && isKeptOut())) return;
  latest = nameOf(state);
  changes.publish(reportOf(state));
}

async function askAgain(): Promise<void> {
  const state = await getNetworkStateAsync();
  if (state.isConnected) return take(state);
  await delay(LET_IN_MS);
  take(await getNetworkStateAsync());
}

addNetworkStateListener(take);
if (os === 'android') {
  subscribeAppActivity((activity) => {
    if (activity === 'active') askAgain().catch(() => {});
  });
}

export const subscribeNetwork = changes.subscribe;
