import { useEffect, useState } from 'react';
import { getNetworkReport, subscribeNetwork } from '@/platform/network';
import { type NetworkStatus, nativeNetworkStatus } from '@/sync/relay/status/connectivity';

export function useNetworkStatus(): NetworkStatus {
  const [status, setStatus] = useState<NetworkStatus>('unknown');
  useEffect(() => {
    let isMounted = true;
    const unsubscribe = subscribeNetwork((report) => setStatus(nativeNetworkStatus(report)));
    getNetworkReport().then(
      (report) => {
        if (isMounted) setStatus(nativeNetworkStatus(report));
      },
      () => {
        // The status stays unknown until the device reports a change.
      },
    );
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, []);
  return status;
}
