import { useEffect, useRef } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import type { Room } from '@/model/room/room';
import { isRoomReadOnly } from '@/rooms/roomPermissions';

/**
 * Leaves the page of a room after the person has deleted the room's record, here or elsewhere. Only a
 * read-only room can disappear in this way. Any other room that disappears is shown as unavailable.
 *
 * `scope`: the account and the room to which the state belongs.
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
