import { useEffect, useState } from 'react';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { accountRuntime } from '@/sync/account/accountRuntime';

/** The state of the relay socket; null while nobody is signed in. */
export function useRelayConnectivitySnapshot(): RelayConnectivitySnapshot | null {
  const [snapshot, setSnapshot] = useState(accountRuntime.getConnectivitySnapshot);
  useEffect(() => accountRuntime.subscribeConnectivity(setSnapshot), []);
  return snapshot;
}
