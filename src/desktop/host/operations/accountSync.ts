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
  // Nothing is left to delete: the page host shares its stores and database with the window, whose
  // sign-out has emptied them.
  'account.clearLocalData': () => {},
  'network.setOnline': (isOnline: boolean) => getRelayManager()?.setNetworkOnline(isOnline),
};
