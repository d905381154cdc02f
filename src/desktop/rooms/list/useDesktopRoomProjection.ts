import { useEffect } from 'react';
import { useAccountId } from '@/agents/agentPorts';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { setRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { startDesktopRoomProjection } from './roomProjection';

/** Keeps the window's list of rooms equal to the host's. `accountId` is the account that the host syncs. */
export function useDesktopRoomProjection(accountId: string | null): void {
  const signedInId = useAccountId();
  useEffect(() => {
    if (!accountId || accountId !== signedInId) return;
    return startDesktopRoomProjection({
      isCurrent: whileSameAccount(),
      readSnapshot: () => desktopRoomDataPort.readList(accountId),
      publish: (snapshot) => setRoomListSnapshot(accountId, snapshot),
      subscribe: subscribeRoomEvents,
      onError: () =>
        console.warn(
          '[Desktop] Room local projection read failed; awaiting the next main revision.',
        ),
    });
  }, [accountId, signedInId]);
}
