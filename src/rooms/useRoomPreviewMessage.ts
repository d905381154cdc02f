/*
 * Finds the message to show for a room. If the latest one does not qualify, an effect searches
 * older pages, from local storage first, and keeps the result both in state and in the stored
 * preview. Until the search succeeds, the hook returns the stored preview.
 */
import { useEffect, useState } from 'react';
import type { RoomMessage, RoomSequence } from '@/model/room';
import { useAuthStore } from '@/service/authStore';
import { db } from '@/storage/db';
import { getRoomBodyPreview, setRoomBodyPreview } from '@/storage/roomListSnapshot';
import { roomAccountClient } from '@/sync/account/roomAccountClient';
import { isRoomPreviewMessage, resolveRoomMessagePreview } from './roomPreview';

const PAGE = 50;

/** The message that stands for a room: its latest, or an older one where that says nothing. */
export function useRoomPreviewMessage(roomId: string, latest: RoomMessage | null | undefined) {
  const accountId = useAuthStore((state) => state.user?.id);
  const [found, setFound] = useState<{ latest: RoomMessage; message: RoomMessage | null }>();

  useEffect(() => {
    if (!accountId || !latest || isRoomPreviewMessage(latest)) return;
    let isWanted = true;
    const loadPage = async (before: RoomSequence) => {
      if (!isWanted) throw new Error('cancelled');
      const messages = await db.getRoomMessages(accountId, roomId, { before, limit: PAGE });
      // The service is asked only if storage has nothing before this point. A short stored page
      // reports no more.
      if (messages.length > 0) return { messages, hasMore: messages.length === PAGE };
      return roomAccountClient.listMessages(roomId, { before, limit: PAGE });
    };
    resolveRoomMessagePreview(latest, loadPage).then(
      (message) => {
        // The inputs may have changed while the last page was loading, so a late result is dropped
        // here too.
        if (!isWanted) return;
        setRoomBodyPreview(accountId, roomId, latest, message);
        setFound({ latest, message });
      },
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [accountId, roomId, latest]);

  if (isRoomPreviewMessage(latest)) return latest;
  // Comparing `latest` by identity keeps a result for an earlier message from being shown. A found
  // `null` is returned as it is.
  return found && found.latest === latest
    ? found.message
    : getRoomBodyPreview(accountId, roomId, latest);
}
