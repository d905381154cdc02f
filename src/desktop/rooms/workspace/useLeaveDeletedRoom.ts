import { useEffect, useRef } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/shell/navigation/useDesktopNavigationRouter';
import type { Room } from '@/model/room';
import { isRoomReadOnly } from '@/rooms/roomStanding';

/**
 * Leads on from a room whose record the person has deleted, wherever they did so. What can only be
 * read goes in no other way; a room that was still open to them is said to be out of reach.
 */
export function useLeaveDeletedRoom(
  { room, loadState }: { room: Room | null; loadState: string },
  isInFront: boolean,
): void {
  const router = useDesktopNavigationRouter();
  const wasReadOnly = useRef(false);
  useEffect(() => {
    if (room) wasReadOnly.current = isRoomReadOnly(room);
    else if (loadState !== 'loading' && wasReadOnly.current && isInFront) {
      wasReadOnly.current = false;
      router.replace('/(main)/spaces');
    }
  }, [room, loadState, isInFront, router]);
}
