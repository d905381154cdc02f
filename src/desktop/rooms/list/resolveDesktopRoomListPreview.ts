import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { incrementRoomSequence } from '@/model/room/roomSequence';
import type { RoomPreviewResolver } from '@/rooms/preview/findRoomPreview';
import { resolveRoomMessagePreview } from '@/rooms/preview/roomPreview';

const PREVIEW_PAGE = 50;

/**
 * Finds the message that the list of rooms shows for a room, among the messages that the host has
 * stored. Each page must end with the message `bound`. If that message is missing, the host is
 * still fetching the room, and the function fails.
 */
export const resolveDesktopRoomListPreview: RoomPreviewResolver = (accountId, roomId, latest) =>
  resolveRoomMessagePreview(latest, async (bound) => {
    const before = incrementRoomSequence(bound);
    const page = { before, limit: PREVIEW_PAGE };
    const read = await desktopRoomDataPort.readMessages(accountId, roomId, page);
    if (read.messages.at(-1)?.sequence !== bound) throw new Error('The room is still fetched.');
    return read;
  });
