import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from 'expo-network';
import type { NetworkReport } from '.';

const reportOf = (state: NetworkState): NetworkReport => ({
  isConnected: state.isConnected ?? null,
});

export const getNetworkReport = async (): Promise<NetworkReport> =>
  reportOf(await getNetworkStateAsync());

export function subscribeNetwork(listener: (report: NetworkReport) => void): () => void {
  const subscription = addNetworkStateListener((state) => listener(reportOf(state)));
  return () => subscription.remove();
}
