import { useSyncExternalStore } from 'react';
import type { RoomSummary } from '@/model/room/room';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { useAuthStore } from '@/service/sign-in/authStore';

const NONE: readonly RoomSummary[] = [];

/** The signed-in account's rooms, in the order of the list of rooms. */
export function useListedRooms(): readonly RoomSummary[] {
  const accountId = useAuthStore((state) => state.user?.id);
  return useSyncExternalStore(
    subscribeRoomListSnapshots,
    () => getRoomListSnapshot(accountId)?.rooms ?? NONE,
  );
}
