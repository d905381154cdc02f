import { boundTo } from '@/model/async/boundTo';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import { listedRoom } from '@/rooms/listedRoom';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { patientRoomClient } from '@/sync/account/clients/patientRoomClient';
import { startPolling } from '@/sync/relay/startPolling';

/**
 * The clients, stores and events for the models of an open room. After a sign-out, nothing more is
 * stored.
 */
export function accountRoomPorts(accountId: string, roomId: string) {
  const isSignedIn = () => useAuthStore.getState().user?.id === accountId;
  return {
    accountId,
    roomId,
    isSignedIn,
    onNetworkReturn,
    startPolling: (poll: () => void) => startPolling(poll, { withoutRelay: true }),
    subscribeEvents: subscribeRoomEvents,
    client: patientRoomClient(),
    store: boundTo(db, isSignedIn),
    listed: listedRoom(accountId, roomId),
  };
}
