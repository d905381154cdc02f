import { getNetworkReport, type NetworkReport, subscribeNetwork } from '@/platform/network';

/** Calls back whenever the device goes from offline to online; gives the end of that. */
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
