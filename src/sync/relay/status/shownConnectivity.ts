import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { createEventBus } from '@/model/screen/eventBus';
import { getRelayManager, subscribeRelayConnectivity } from '@/sync/relay/relayRegistry';
import { resolveRelayConnectivityFeedback } from '@/sync/relay/status/connectivity';

/** Null while nobody is signed in. */
type Shown = RelayConnectivitySnapshot | null;

/**
 * Shorter interruptions are not shown. Usually the first attempt to reconnect succeeds after a second, and the
 * renewal of an access token takes even less.
 */
const BREAK_MS = 3000;

let shown: Shown = null;
let breakTimer: ReturnType<typeof setTimeout> | undefined;
const changes = createEventBus<Shown>('relay');

/** Shows a refused access token as a reconnect, because the app renews the token by itself or signs out. */
const withoutRefusal = (snapshot: Shown): Shown =>
  snapshot?.phase === 'blocked' && snapshot.reason === 'auth_required'
    ? { ...snapshot, phase: 'recovering', reason: 'transient_transport', retryable: true }
    : snapshot;

function show(snapshot: Shown): void {
  clearTimeout(breakTimer);
  breakTimer = undefined;
  shown = snapshot;
  changes.publish(snapshot);
}

function onRelayChange(actual: Shown): void {
  const snapshot = withoutRefusal(actual);
  const mayBeBackSoon =
    snapshot &&
    snapshot.phase !== 'connected' &&
    resolveRelayConnectivityFeedback(snapshot, 0, 0) === 'hidden';
  if (shown?.phase !== 'connected' || !mayBeBackSoon) {
    show(snapshot);
    return;
  }
  breakTimer ??= setTimeout(
    () => show(withoutRefusal(getRelayManager()?.getUserConnectivitySnapshot() ?? null)),
    BREAK_MS,
  );
}

subscribeRelayConnectivity(onRelayChange);

/** The state of the relay as the app shows it: without short interruptions. */
export const getShownConnectivity = (): Shown => shown;

/** Calls the listener at once and at every change, also after an interruption that was not shown. */
export function subscribeShownConnectivity(listener: (snapshot: Shown) => void): () => void {
  const unsubscribe = changes.subscribe(listener);
  listener(shown);
  return unsubscribe;
}
