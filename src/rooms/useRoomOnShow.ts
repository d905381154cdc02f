import { useEffect } from 'react';
import { showRoomAsRead } from '@/model/stores/roomListSnapshot';

/** While the person sees the room, the lists count none of its messages as unread. */
export function useRoomOnShow(accountId: string, roomId: string, isOnShow: boolean): void {
  useEffect(
    () => (isOnShow ? showRoomAsRead(accountId, roomId) : undefined),
    [accountId, roomId, isOnShow],
  );
}
