import { createStore } from 'zustand/vanilla';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import type { ScreenModel } from '@/model/screen/screenModel';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { accountRuntime } from '@/sync/account/accountRuntime';
import {
  CONNECTING_FEEDBACK_DELAY_MS,
  DISCONNECTED_DELAY_MS,
  type RelayConnectivityFeedback,
  resolveRelayConnectivityFeedback,
} from '@/sync/relay/status/connectivity';

/** After these times in an outage, the feedback changes. */
const FEEDBACK_CHANGES_MS = [CONNECTING_FEEDBACK_DELAY_MS, DISCONNECTED_DELAY_MS];

const store = createStore(() => ({
  feedback: 'hidden' as RelayConnectivityFeedback,
  /** Whether the relay has been disconnected for longer than a reconnect usually takes. */
  isDown: false,
}));
let snapshot: RelayConnectivitySnapshot | null = null;
let inFrontSince = 0;
/**
 * The beginning of the current outage. If the app was in the background then, the time at which it came to the
 * front. Null while the relay is connected or the app is in the background.
 */
let outageStart: number | null = null;
let nextUpdate: ReturnType<typeof setTimeout> | undefined;
let isFollowing = false;

function update(): void {
  clearTimeout(nextUpdate);
  const now = Date.now();
  if (!snapshot || snapshot.phase === 'connected' || getAppActivity() !== 'active')
    outageStart = null;
  // This code hears of an outage only after some seconds, so the outage began at `disconnectedAt` and not now.
  else outageStart ??= Math.max(inFrontSince, snapshot.disconnectedAt ?? now);
  // The start is in the future if the device's clock was set back.
  if (outageStart !== null && outageStart > now) outageStart = now;
  const waited = outageStart === null ? 0 : now - outageStart;
  const feedback = resolveRelayConnectivityFeedback(snapshot, waited, 0);
  const isDown = waited >= DISCONNECTED_DELAY_MS;
  const shown = store.getState();
  if (feedback !== shown.feedback || isDown !== shown.isDown) store.setState({ feedback, isDown });
  const nextChange =
    outageStart === null ? undefined : FEEDBACK_CHANGES_MS.find((ms) => ms > waited);
  if (nextChange) nextUpdate = setTimeout(update, nextChange - waited);
}

/** Runs from the first use on and never ends, so that the beginning of an outage is always known. */
function follow(): void {
  if (isFollowing) return;
  isFollowing = true;
  accountRuntime.subscribeConnectivity((reported) => {
    snapshot = reported;
    update();
  });
  subscribeAppActivity((activity) => {
    if (activity === 'active') inFrontSince = Date.now();
    update();
  });
}

/**
 * What the app shows about its relay. Problems that don't pass by themselves are shown at once. A reconnect is
 * shown only if it takes long.
 */
export const relayFeedback: ScreenModel<ReturnType<typeof store.getState>> = {
  getState() {
    follow();
    return store.getState();
  },
  subscribe(listener) {
    follow();
    return store.subscribe(listener);
  },
};
