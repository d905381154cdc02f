import { useMemo } from 'react';
import { i18n } from '@/i18n/setup';
import type { RoomJoinRequest, RoomSummary } from '@/model/room';
import { alert } from '@/platform/dialogs';
import { createRoomList, type RoomList } from '@/rooms/list/roomList';
import { useAuthStore } from '@/service/authStore';
import { useModel } from '@/ui/useModel';

export interface SidebarRooms extends Pick<RoomList, 'accountId' | 'togglePin' | 'removeRoom'> {
  rooms: readonly RoomSummary[];
  pendingRequests: readonly RoomJoinRequest[];
  loading: boolean;
  failed: boolean;
  retry(): void;
}

/** The account's rooms, as the replica keeps them. */
export function useSidebarRooms(openRoom: (roomId: string) => void): SidebarRooms {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const [{ roomIds, rooms, pendingRequests, loading }, list] = useModel(
    () => createRoomList(accountId, { openRoom, tell: (failure) => alert(i18n.t(failure)) }),
    [accountId, openRoom],
  );
  const listed = useMemo(() => roomIds.flatMap((id) => rooms.get(id) ?? []), [roomIds, rooms]);
  const { togglePin, removeRoom, focus: retry } = list;
  return {
    ...{ accountId, togglePin, removeRoom, retry },
    ...{ rooms: listed, pendingRequests, loading },
    failed: false,
  };
}
