import { useEffect } from 'react';
import { showRoomAsRead } from '@/model/stores/roomListSnapshot';

/** While the person has the room before them, the lists do not call anything in it unread. */
export function useRoomOnShow(accountId: string, roomId: string, isOnShow: boolean): void {
  useEffect(
    () => (isOnShow ? showRoomAsRead(accountId, roomId) : undefined),
    [accountId, roomId, isOnShow],
  );
}
