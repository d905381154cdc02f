import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { RoomSummary } from '@/model/room/room';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { roomApprovalCounts } from '@/rooms/approvals/roomApprovalCounts';
import { watchRoomApprovals } from '@/rooms/approvals/watchRoomApprovals';
import { useAuthStore } from '@/service/sign-in/authStore';

const ownedRoomIds = (rooms: readonly RoomSummary[] = []): string[] =>
  rooms
    .filter(({ status, membershipRole }) => status === 'active' && membershipRole === 'owner')
    .map(({ id }) => id)
    .sort();

/** The pending requests to join a room, or without `roomId` any of the rooms that the user owns. */
export function useRoomApprovalCount(roomId?: string, canApprove = true): number {
  const accountId = useAuthStore((state) => state.user?.id) ?? '';
  // A text changes only with the rooms in it, and every row of the list passes here for its dot.
  const watchedText = useSyncExternalStore(subscribeRoomListSnapshots, () => {
    if (!accountId || !canApprove) return '[]';
    return JSON.stringify(roomId ? [roomId] : ownedRoomIds(getRoomListSnapshot(accountId)?.rooms));
  });
  const watched = useMemo((): string[] => JSON.parse(watchedText), [watchedText]);

  useEffect(() => {
    if (watched.length === 0) return;
    let holds: (() => void)[] = [];
    // A request for each owned room would otherwise stand between the list and its first rows.
    const timer = setTimeout(() => {
      holds = watched.map((id) => watchRoomApprovals(accountId, id));
    });
    return () => {
      clearTimeout(timer);
      for (const letGo of holds) letGo();
    };
  }, [accountId, watched]);

  return useSyncExternalStore(roomApprovalCounts.subscribe, () =>
    watched.reduce((sum, id) => sum + roomApprovalCounts.get(accountId, id), 0),
  );
}
