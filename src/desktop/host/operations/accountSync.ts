import { signedInId } from '@/desktop/host/events';
import type { Operations } from '@/desktop/host/operations/operation';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { clearAccountLocalData } from '@/sync/lifecycle/localData';
import { getRelayManager } from '@/sync/relay/relayRegistry';

export const accountSyncCommands: Operations = {
  async 'account.reconcile'() {
    publishRoomSyncRequest('network-restored');
    const engine = getSyncEngine();
    await engine?.onReconnect();
    if (engine?.isBehind) {
      throw new DesktopHostError('NETWORK_UNAVAILABLE', 'The service did not answer.', true);
    }
  },
  'account.reconnect': (reason?: string) => engineRuntime.reconnect(reason),
  'account.clearLocalData': () => clearAccountLocalData(signedInId()),
  'network.setOnline': (isOnline: boolean) => getRelayManager()?.setNetworkOnline(isOnline),
};
