import { boundTo } from '@/model/async/boundTo';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { getNetworkReport, type NetworkReport, subscribeNetwork } from '@/platform/network';
import { listedRoom } from '@/rooms/listedRoom';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

function onNetworkReturn(listener: () => void): () => void {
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

/** What the models of an open room reach outside through. Nothing is stored after a sign-out. */
export function accountRoomPorts(accountId: string, roomId: string) {
  const isSignedIn = () => useAuthStore.getState().user?.id === accountId;
  return {
    ...{ accountId, roomId, isSignedIn, onNetworkReturn },
    subscribeEvents: subscribeRoomEvents,
    client: roomAccountClient,
    store: boundTo(db, isSignedIn),
    listed: listedRoom(accountId, roomId),
  };
}
