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

/**
 * The number of pending requests to join a room. Without `roomId`, it includes all rooms that the
 * user owns.
 */
export function useRoomApprovalCount(roomId?: string, canApprove = true): number {
  const accountId = useAuthStore((state) => state.user?.id) ?? '';
  // Returns the ids as one text, because equal texts cause no redraw, but equal lists do. Every row of the
  // list of rooms calls this hook.
  const watchedText = useSyncExternalStore(subscribeRoomListSnapshots, () => {
    if (!accountId || !canApprove) return '[]';
    return JSON.stringify(roomId ? [roomId] : ownedRoomIds(getRoomListSnapshot(accountId)?.rooms));
  });
  const watched = useMemo((): string[] => JSON.parse(watchedText), [watchedText]);

  useEffect(() => {
    if (watched.length === 0) return;
    let stops: (() => void)[] = [];
    // One request is sent for each owned room, so wait until the first rows of the list are drawn.
    const timer = setTimeout(() => {
      stops = watched.map((id) => watchRoomApprovals(accountId, id));
    });
    return () => {
      clearTimeout(timer);
      for (const stop of stops) stop();
    };
  }, [accountId, watched]);

  return useSyncExternalStore(roomApprovalCounts.subscribe, () =>
    watched.reduce((sum, id) => sum + roomApprovalCounts.get(accountId, id), 0),
  );
}
