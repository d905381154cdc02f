import { useEffect, useRef } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import type { Room } from '@/model/room/room';
import { isRoomReadOnly } from '@/rooms/roomStanding';

/**
 * Leads on from a room whose record the person has deleted, wherever they did so. A room that can
 * only be read goes in no other way, and any other that goes is said to be out of reach.
 *
 * `scope`: the account and the room that the state is about.
 */
export function useLeaveDeletedRoom(
  scope: string,
  { room, loadState }: { room: Room | null; loadState: string },
  isInFront: boolean,
): void {
  const router = useDesktopNavigationRouter();
  const readOnlyScope = useRef<string>(null);
  useEffect(() => {
    if (room) readOnlyScope.current = isRoomReadOnly(room) ? scope : null;
    else if (loadState !== 'loading' && readOnlyScope.current === scope && isInFront) {
      readOnlyScope.current = null;
      router.replace('/(main)/spaces');
    }
  }, [scope, room, loadState, isInFront, router]);
}
