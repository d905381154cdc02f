import { signedInId } from '@/desktop/host/events';
import type { Operations } from '@/desktop/host/operations/operation';
import { errorMessage } from '@/model/failure/errorMessage';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { clearAccountLocalData } from '@/sync/lifecycle/localData';
import { getRelayManager } from '@/sync/relay/relayRegistry';

export const accountSyncCommands: Operations = {
  'account.reconcile': () =>
    engineRuntime.reloadLists().catch((error) => {
      throw new DesktopHostError('NETWORK_UNAVAILABLE', errorMessage(error), true);
    }),
  'account.reconnect': (reason?: string) => engineRuntime.reconnect(reason),
  'account.clearLocalData': () => clearAccountLocalData(signedInId()),
  'network.setOnline': (isOnline: boolean) => getRelayManager()?.setNetworkOnline(isOnline),
};
