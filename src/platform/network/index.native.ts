import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';
import { createEventBus } from '@/model/screen/eventBus';
import { subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { NetworkReport } from '.';

/** So late Android may let an app that has come to the front use the network again. */
const LET_IN_MS = 2000;

const reportOf = (state: NetworkState): NetworkReport => ({
  isConnected: state.isConnected ?? null,
});

export const getNetworkReport = async (): Promise<NetworkReport> =>
  reportOf(await getNetworkStateAsync());

const changes = createEventBus<NetworkReport>('network changed');
let latest = '';

/** Android also reports every change of the signal's strength. */
function take(state: NetworkState): void {
  const network = `${state.type} ${state.isConnected}`;
  if (network === latest) return;
  latest = network;
  changes.publish(reportOf(state));
}

addNetworkStateListener(take);

async function lookForNetwork(): Promise<void> {
  const state = await getNetworkStateAsync();
  if (state.isConnected) take(state);
}

/**
 * Android keeps an app in the background from the network. It reports the network as lost then, and does
 * not report that the app may use it again.
 */
if (os === 'android') {
  subscribeAppActivity((activity) => {
    if (activity !== 'active') return;
    for (const delay of [0, LET_IN_MS]) setTimeout(() => lookForNetwork().catch(() => {}), delay);
  });
}

export const subscribeNetwork = changes.subscribe;
