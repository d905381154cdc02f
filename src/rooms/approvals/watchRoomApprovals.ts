import {
  isRoomMessageRevision,
  type RoomBusEvent,
  subscribeRoomEvents,
} from '@/model/room/roomEvents';
import { roomApprovalCounts } from '@/rooms/approvals/roomApprovalCounts';
import { isRoomUnavailable, roomAccountClient } from '@/sync/account/clients/roomAccountClient';

const watchers = new Map<string, { holders: number; stop: () => void }>();

/** Whether the event can mean that the room's pending requests have changed. */
export function mayChangeRequests(news: RoomBusEvent, roomId: string): boolean {
  switch (news.event) {
    // Published when events may have been lost, for example after a reconnect.
    case 'room.sync.request':
      return true;
    case 'room.replica.updated':
      return (news.roomId ?? roomId) === roomId && !isRoomMessageRevision(news);
    case 'room.join_request.created':
    case 'room.join_request.updated':
    case 'room.membership.updated':
    case 'room.updated':
      return news.roomId === roomId;
    default:
      return false;
  }
}

/** Loads the requests to join a room. The list is empty if the user no longer owns the room. */
const loadRequests = (roomId: string) =>
  roomAccountClient.listPendingJoinRequests(roomId).catch((error) => {
    if (isRoomUnavailable(error)) return [];
    throw error;
  });

function startWatching(accountId: string, roomId: string): () => void {
  const refresh = () =>
    void roomApprovalCounts.refresh(accountId, roomId, () => loadRequests(roomId));
  refresh();
  return subscribeRoomEvents((news) => {
    if (mayChangeRequests(news, roomId)) refresh();
  });
}

/**
 * Keeps the count of a room up to date until the returned function is called. All callers for the
 * same room share the requests to the service.
 */
export function watchRoomApprovals(accountId: string, roomId: string): () => void {
  const key = JSON.stringify([accountId, roomId]);
  const watcher = watchers.get(key) ?? { holders: 0, stop: startWatching(accountId, roomId) };
  watchers.set(key, watcher);
  watcher.holders += 1;
  return () => {
    watcher.holders -= 1;
    if (watcher.holders > 0) return;
    watcher.stop();
    watchers.delete(key);
  };
}
