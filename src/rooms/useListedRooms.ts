import { useSyncExternalStore } from 'react';
import type { RoomSummary } from '@/model/room';
import { useAuthStore } from '@/service/authStore';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/storage/roomListSnapshot';

const NONE: readonly RoomSummary[] = [];

/** The signed-in account's rooms, in the order of their list. */
export function useListedRooms(): readonly RoomSummary[] {
  const accountId = useAuthStore((state) => state.user?.id);
  return useSyncExternalStore(
    subscribeRoomListSnapshots,
    () => getRoomListSnapshot(accountId)?.rooms ?? NONE,
  );
}
