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
