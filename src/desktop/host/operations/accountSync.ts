import type { Operations } from '@/desktop/host/operations/operation';
import { errorMessage } from '@/model/failure/errorMessage';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { getRelayManager } from '@/sync/relay/relayRegistry';

export const accountSyncCommands: Operations = {
  'account.reconcile': () =>
    engineRuntime.reloadLists().catch((error) => {
      throw new DesktopHostError('NETWORK_UNAVAILABLE', errorMessage(error), true);
    }),
  'account.reconnect': (reason?: string) => engineRuntime.reconnect(reason),
  // Whoever signs out has emptied the same stores and database.
  'account.clearLocalData': () => {},
  'network.setOnline': (isOnline: boolean) => getRelayManager()?.setNetworkOnline(isOnline),
};
