import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { resolveRoomMessagePreview } from '@/model/room/previewMessage';
import { incrementRoomSequence } from '@/model/room/roomSequence';
import type { RoomPreviewResolver } from '@/sync/replica/rooms/findRoomPreview';

const PREVIEW_PAGE = 50;

/**
 * Finds the message that the list of rooms shows as a room's preview. Searches the host's stored
 * messages, page by page. If a page does not end with the expected message (`bound`), the host is
 * still fetching messages, and the function fails.
 */
export const resolveDesktopRoomListPreview: RoomPreviewResolver = (accountId, roomId, latest) =>
  resolveRoomMessagePreview(latest, async (bound) => {
    const before = incrementRoomSequence(bound);
    const page = { before, limit: PREVIEW_PAGE };
    const read = await desktopRoomDataPort.readMessages(accountId, roomId, page);
    if (read.messages.at(-1)?.sequence !== bound) throw new Error('The room is still fetched.');
    return read;
  });
