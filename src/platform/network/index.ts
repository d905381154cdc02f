export interface NetworkReport {
  /** Null while this is not known. */
  isConnected: boolean | null;
}

const inBrowser = typeof window !== 'undefined' && typeof navigator !== 'undefined';

export const getNetworkReport = async (): Promise<NetworkReport> => ({
  isConnected: inBrowser ? navigator.onLine : null,
});

/**
 * Calls the listener when the network is lost or back. A phone also reports that it has changed from one network to
 * another; `isConnected` is then true twice in a row.
 */
export function subscribeNetwork(listener: (report: NetworkReport) => void): () => void {
  if (!inBrowser) return () => {};
  const changed = () => listener({ isConnected: navigator.onLine });
  window.addEventListener('online', changed);
  window.addEventListener('offline', changed);
  return () => {
    window.removeEventListener('online', changed);
    window.removeEventListener('offline', changed);
  };
}
