import { isRoomMessageRevision, type RoomBusEvent } from '@/model/room/roomEvents';

/** Whether the room itself or its members may be others now. */
export function tellsOfRoom(news: RoomBusEvent, roomId: string): boolean {
  switch (news.event) {
    // What happened while the relay was away has left no event.
    case 'room.sync.request':
      return true;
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

/** The desktop's host tells all that has changed, also while the relay was away. */
export const tellsDesktopOfRoom = (news: RoomBusEvent, roomId: string): boolean =>
  news.event !== 'room.sync.request' && (news.roomId ?? roomId) === roomId;
