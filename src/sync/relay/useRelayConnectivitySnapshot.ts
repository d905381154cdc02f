import { useEffect, useState } from 'react';
import type { RelayConnectivitySnapshot } from '@/model/relayConnectivity';
import { getRelayManager, subscribeRelayConnectivity } from '@/sync/relay/relayRegistry';

/** The state of the relay socket; null while nobody is signed in. */
export function useRelayConnectivitySnapshot(): RelayConnectivitySnapshot | null {
  const [snapshot, setSnapshot] = useState(
    () => getRelayManager()?.getUserConnectivitySnapshot() ?? null,
  );
  useEffect(() => subscribeRelayConnectivity(setSnapshot), []);
  return snapshot;
}
