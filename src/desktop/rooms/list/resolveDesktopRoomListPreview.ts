import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { incrementRoomSequence } from '@/model/room/roomSequence';
import type { RoomPreviewResolver } from '@/rooms/preview/findRoomPreview';
import { resolveRoomMessagePreview } from '@/rooms/preview/roomPreview';

const PREVIEW_PAGE = 50;

/**
 * Finds the message that stands for a room among those that the host holds. Each page begins with the
 * message that bounds it: a host without that is still fetching the room, and cannot tell yet.
 */
export const resolveDesktopRoomListPreview: RoomPreviewResolver = (accountId, roomId, latest) =>
  resolveRoomMessagePreview(latest, async (bound) => {
    const before = incrementRoomSequence(bound);
    const page = { before, limit: PREVIEW_PAGE };
    const read = await desktopRoomDataPort.readMessages(accountId, roomId, page);
    if (read.messages.at(-1)?.sequence !== bound) throw new Error('The room is still fetched.');
    return read;
  });
