import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { createEventBus } from '@/model/screen/eventBus';
import { getRelayManager, subscribeRelayConnectivity } from '@/sync/relay/relayRegistry';
import { resolveRelayConnectivityFeedback } from '@/sync/relay/status/connectivity';

type Told = RelayConnectivitySnapshot | null;

/**
 * A break that is shorter is not reported. The first attempt to reconnect takes a second, the renewal of an
 * access token less.
 */
const BREAK_MS = 3000;

let told: Told = null;
let breakEnds: ReturnType<typeof setTimeout> | undefined;
const changes = createEventBus<Told>('relay');

/** Reports a refused access token as a reconnect. The app renews the token by itself, or signs out. */
const withoutRefusal = (snapshot: Told): Told =>
  snapshot?.phase === 'blocked' && snapshot.reason === 'auth_required'
    ? { ...snapshot, phase: 'recovering', reason: 'transient_transport', retryable: true }
    : snapshot;

function tell(snapshot: Told): void {
  clearTimeout(breakEnds);
  breakEnds = undefined;
  told = snapshot;
  changes.publish(snapshot);
}

function take(actual: Told): void {
  const snapshot = withoutRefusal(actual);
  const mayBeBackSoon =
    snapshot &&
    snapshot.phase !== 'connected' &&
    resolveRelayConnectivityFeedback(snapshot, 0, 0) === 'hidden';
  if (told?.phase !== 'connected' || !mayBeBackSoon) {
    tell(snapshot);
    return;
  }
  breakEnds ??= setTimeout(
    () => tell(withoutRefusal(getRelayManager()?.getUserConnectivitySnapshot() ?? null)),
    BREAK_MS,
  );
}

subscribeRelayConnectivity(take);

/** The state of the relay as the app shows it: without short breaks. */
export const getToldConnectivity = (): Told => told;

/** Calls the listener at once and at every change, also when an unreported break has ended. */
export function subscribeToldConnectivity(listener: (snapshot: Told) => void): () => void {
  const unsubscribe = changes.subscribe(listener);
  listener(told);
  return unsubscribe;
}
