import { useSyncExternalStore } from 'react';
import {
  type AppConnectivityStatus,
  relayStatus,
  resolveAppConnectivityStatus,
} from '@/sync/relay/status/connectivity';
import { relayFeedback } from '@/sync/relay/status/relayFeedback';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

/** One status for the whole app. An outage of the relay is shown after ten seconds in the foreground. */
export function useAppConnectivityStatus(): AppConnectivityStatus {
  const network = useNetworkStatus();
  const relay = relayStatus(useRelayConnectivitySnapshot());
  const { isDown } = useSyncExternalStore(relayFeedback.subscribe, relayFeedback.getState);
  return resolveAppConnectivityStatus(network, relay, isDown);
}
