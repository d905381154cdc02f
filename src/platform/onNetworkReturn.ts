import { getNetworkReport, type NetworkReport, subscribeNetwork } from '@/platform/network';

/**
 * Calls the listener each time the device goes from offline to online. The returned function stops this.
 */
export function onNetworkReturn(listener: () => void): () => void {
  let wasConnected: NetworkReport['isConnected'] = null;
  getNetworkReport().then(
    ({ isConnected }) => {
      wasConnected ??= isConnected;
    },
    () => {},
  );
  return subscribeNetwork(({ isConnected }) => {
    if (isConnected && wasConnected === false) listener();
    wasConnected = isConnected;
  });
}
