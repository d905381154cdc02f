import { useEffect, useSyncExternalStore } from 'react';
import type { RoomSummary } from '@/model/room';
import { roomApprovalCounts } from '@/rooms/roomApprovalCounts';
import { useListedRooms } from '@/rooms/useListedRooms';
import { watchRoomApprovals } from '@/rooms/watchRoomApprovals';
import { useAuthStore } from '@/service/authStore';

const ownedRoomIds = (rooms: readonly RoomSummary[]): string[] =>
  rooms
    .filter(({ status, membershipRole }) => status === 'active' && membershipRole === 'owner')
    .map(({ id }) => id)
    .sort();

/** The pending requests to join a room, or without `roomId` any of the rooms that the user owns. */
export function useRoomApprovalCount(roomId?: string, canApprove = true): number {
  const accountId = useAuthStore((state) => state.user?.id) ?? '';
  const rooms = useListedRooms();
  const wanted = roomId ? [roomId] : ownedRoomIds(rooms);
  const watched = accountId && canApprove ? wanted : [];
  // The list is new in every render; its text changes only with the rooms in it.
  const watchedText = JSON.stringify(watched);

  useEffect(() => {
    const ids: string[] = JSON.parse(watchedText);
    const holds = ids.map((id) => watchRoomApprovals(accountId, id));
    return () => {
      for (const letGo of holds) letGo();
    };
  }, [accountId, watchedText]);

  return useSyncExternalStore(roomApprovalCounts.subscribe, () =>
    watched.reduce((sum, id) => sum + roomApprovalCounts.get(accountId, id), 0),
  );
}
