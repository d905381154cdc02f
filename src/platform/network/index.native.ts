import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';
import { delay } from '@/model/async/delay';
import { createEventBus } from '@/model/screen/eventBus';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { os } from '@/platform/os';
import type { NetworkReport } from '.';

/** So late Android may let an app that has come to the front use the network again. */
const LET_IN_MS = 2000;

const changes = createEventBus<NetworkReport>('network changed');
let latest: NetworkState | undefined;

/**
 * Android keeps an app in the background from the network, and reports the network as lost. It does not
 * report that the app may use it again.
 */
let isKeptOut = os === 'android' && getAppActivity() === 'background';

const reportOf = (state?: NetworkState): NetworkReport => ({
  isConnected: state?.isConnected ?? null,
});

/** Whoever asks is told the same as those who listen, who may have been spared a loss. */
export async function getNetworkReport(): Promise<NetworkReport> {
  take(await getNetworkStateAsync());
  return reportOf(latest);
}

function take(state: NetworkState): void {
  if (!state.isConnected && isKeptOut) return;
  // Android also reports every change of the signal's strength.
  const isNews = state.type !== latest?.type || state.isConnected !== latest?.isConnected;
  latest = state;
  if (isNews) changes.publish(reportOf(state));
}

/** For an app that has come to the front: tells of a loss only if it lasts. */
async function letIn(): Promise<void> {
  let state = await getNetworkStateAsync();
  if (!state.isConnected) {
    await delay(LET_IN_MS);
    state = await getNetworkStateAsync();
  }
  isKeptOut = getAppActivity() === 'background';
  take(state);
}

addNetworkStateListener(take);
if (os === 'android') {
  subscribeAppActivity((activity) => {
    if (activity === 'background') isKeptOut = true;
    if (activity === 'active') letIn().catch(() => {});
  });
}

export const subscribeNetwork = changes.subscribe;
