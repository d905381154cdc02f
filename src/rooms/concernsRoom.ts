import { isRoomMessageRevision, type RoomBusEvent } from '@/model/room/roomEvents';

/** Whether the event can mean that the room's details or its members have changed. */
export function concernsRoom(news: RoomBusEvent, roomId: string): boolean {
  switch (news.event) {
    // Published when events may have been lost, for example after a reconnect.
    case 'room.sync.request':
      return true;
    // Without a `roomId`, the event concerns all rooms.
    case 'room.replica.updated':
      return (news.roomId ?? roomId) === roomId && !isRoomMessageRevision(news);
    case 'room.updated':
    case 'room.membership.updated':
    case 'room.binding.updated':
      return news.roomId === roomId;
    default:
      return false;
  }
}

/**
 * Like `concernsRoom`, for the desktop. It ignores "room.sync.request", because the shell or the
 * page host reports every change, even if the service's event was lost.
 */
export const concernsRoomOnDesktop = (news: RoomBusEvent, roomId: string): boolean =>
  news.event !== 'room.sync.request' && (news.roomId ?? roomId) === roomId;
