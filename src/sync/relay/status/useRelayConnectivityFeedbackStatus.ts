import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import {
  CONNECTING_FEEDBACK_DELAY_MS,
  DISCONNECTED_DELAY_MS,
  type RelayConnectivityFeedback,
  resolveRelayConnectivityFeedback,
} from '@/sync/relay/status/connectivity';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import { useHeldFor } from '@/sync/relay/status/useHeldFor';

const STEPS = [CONNECTING_FEEDBACK_DELAY_MS, DISCONNECTED_DELAY_MS];

/** Explains a lasting problem of the relay; a short reconnect never shows. */
export function useRelayConnectivityFeedbackStatus(
  snapshot: RelayConnectivitySnapshot | null,
): RelayConnectivityFeedback {
  const isPending = snapshot?.phase === 'connecting' || snapshot?.phase === 'recovering';
  const isActive = useAppIsActive();
  const pendingFor = useHeldFor(isPending && isActive, STEPS);
  if (isPending && !isActive) return 'hidden';
  return resolveRelayConnectivityFeedback(snapshot, pendingFor, 0);
}
