import { resolveRoomMessagePreview } from '@/model/room/previewMessage';
import type { RoomMessage } from '@/model/room/room';
import { compareRoomSequence } from '@/model/room/roomSequence';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** Finds the message that the list of rooms shows for a room. `latest`: the room's last message. */
export type RoomPreviewResolver = (
  accountId: string,
  roomId: string,
  latest: RoomMessage,
) => Promise<RoomMessage | null>;

const PAGE = 50;

/** Searches only the stored messages, even if some are missing between them. */
export const findStoredRoomPreview: RoomPreviewResolver = (accountId, roomId, latest) =>
  resolveRoomMessagePreview(latest, async (before) => {
    const messages = await db.getRoomMessages(accountId, roomId, { before, limit: PAGE });
    return { messages, hasMore: messages.length === PAGE };
  });

/** Searches the stored messages if they are complete, otherwise asks the service. */
export const findRoomPreview: RoomPreviewResolver = async (accountId, roomId, latest) => {
  const window = await db.getRoomSyncState(accountId, roomId).catch(() => null);
  const isComplete =
    window &&
    !window.hasOlder &&
    !window.needsRepair &&
    compareRoomSequence(window.windowEndSequence, latest.sequence) >= 0;
  if (isComplete) return findStoredRoomPreview(accountId, roomId, latest);
  return resolveRoomMessagePreview(latest, (before) =>
    roomAccountClient.listMessages(roomId, { before, limit: PAGE }),
  );
};
