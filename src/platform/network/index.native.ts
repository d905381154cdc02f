import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';
import { delay } from '@/model/async/delay';
import { createEventBus } from '@/model/screen/eventBus';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { NetworkReport } from '.';

/** How long Android may take to let an app use the network again after it has become active. */
const UNBLOCKED_AFTER_MS = 2000;

const changes = createEventBus<NetworkReport>('network changed');
let latest: NetworkState | undefined;

/**
 * True while Android may block the network because the app is in the background. Android then reports the
 * network as lost, but doesn't report when the app may use it again.
 */
let isBlocked = os === 'android' && getAppActivity() === 'background';

const reportOf = (state?: NetworkState): NetworkReport => ({
  isConnected: state?.isConnected ?? null,
});

/**
 * Returns the present state, and reports it to the listeners if it has changed. A network that Android only
 * blocks still counts as connected.
 */
export async function getNetworkReport(): Promise<NetworkReport> {
  update(await getNetworkStateAsync());
  return reportOf(latest);
}

function update(state: NetworkState): void {
  if (!state.isConnected && isBlocked) return;
  // Android also reports every change of the signal's strength, which is ignored.
  const hasChanged = state.type !== latest?.type || state.isConnected !== latest?.isConnected;
  latest = state;
  if (hasChanged) changes.publish(reportOf(state));
}

/** Runs when the app has become active. Reports a lost network only if it is still lost after a while. */
async function checkAfterReturn(): Promise<void> {
  let state = await getNetworkStateAsync();
  if (!state.isConnected) {
    await delay(UNBLOCKED_AFTER_MS);
    state = await getNetworkStateAsync();
  }
  isBlocked = getAppActivity() === 'background';
  update(state);
}

addNetworkStateListener(update);
if (os === 'android') {
  subscribeAppActivity((activity) => {
    if (activity === 'background') isBlocked = true;
    if (activity === 'active') checkAfterReturn().catch(() => {});
  });
}

export const subscribeNetwork = changes.subscribe;
