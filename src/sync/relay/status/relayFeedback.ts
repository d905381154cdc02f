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

const STEPS = [CONNECTING_FEEDBACK_DELAY_MS, DISCONNECTED_DELAY_MS];

const store = createStore(() => ({
  feedback: 'hidden' as RelayConnectivityFeedback,
  /** The relay has been down for longer than a reconnect usually takes. */
  isDown: false,
}));
let snapshot: RelayConnectivitySnapshot | null = null;
let inFrontSince = 0;
/** Since when the app has been in front without a relay connection; null if it has one. */
let since: number | null = null;
let nextLook: ReturnType<typeof setTimeout> | undefined;
let isFollowing = false;

function look(): void {
  clearTimeout(nextLook);
  const now = Date.now();
  if (!snapshot || snapshot.phase === 'connected' || getAppActivity() !== 'active') since = null;
  // The outage is counted from its beginning, not from now: it is reported late.
  else since ??= Math.max(inFrontSince, snapshot.disconnectedAt ?? now);
  // The device's clock was put back.
  if (since !== null && since > now) since = now;
  const waited = since === null ? 0 : now - since;
  const feedback = resolveRelayConnectivityFeedback(snapshot, waited, 0);
  const isDown = waited >= DISCONNECTED_DELAY_MS;
  const shown = store.getState();
  if (feedback !== shown.feedback || isDown !== shown.isDown) store.setState({ feedback, isDown });
  const step = since === null ? undefined : STEPS.find((ms) => ms > waited);
  if (step) nextLook = setTimeout(look, step - waited);
}

/** Begins with the first reader and never ends, so that later ones know how long an outage has lasted. */
function follow(): void {
  if (isFollowing) return;
  isFollowing = true;
  accountRuntime.subscribeConnectivity((told) => {
    snapshot = told;
    look();
  });
  subscribeAppActivity((activity) => {
    if (activity === 'active') inFrontSince = Date.now();
    look();
  });
}

/** What the app shows about its relay: a lasting obstacle at once, a reconnect only when it takes long. */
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
