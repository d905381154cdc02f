import { useEffect, useRef } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import type { Room } from '@/model/room/room';
import { isRoomReadOnly } from '@/rooms/roomPermissions';

/**
 * Opens the list of rooms when a read-only room disappears: the person has deleted it from their list, here
 * or on another device. If any other room disappears, its page stays and says that the room is unavailable.
 *
 * `scope` names the account and the room to which the state belongs.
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
