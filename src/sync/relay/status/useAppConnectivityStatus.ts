import {
  type AppConnectivityStatus,
  DISCONNECTED_DELAY_MS,
  relayStatus,
  resolveAppConnectivityStatus,
} from '@/sync/relay/status/connectivity';
import { useAppIsActive } from '@/sync/relay/status/useAppIsActive';
import { useHeldFor } from '@/sync/relay/status/useHeldFor';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

const STEPS = [DISCONNECTED_DELAY_MS];

/** One status for the whole app; an outage of the relay shows after ten seconds in the foreground. */
export function useAppConnectivityStatus(): AppConnectivityStatus {
  const network = useNetworkStatus();
  const isActive = useAppIsActive();
  const relay = relayStatus(useRelayConnectivitySnapshot());
  const isDown = relay === 'connecting' || relay === 'disconnected';
  const downFor = useHeldFor(isActive && isDown, STEPS);
  return resolveAppConnectivityStatus(network, relay, downFor > 0);
}
