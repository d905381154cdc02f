import { useEffect, useReducer, useRef } from 'react';
import { isRoomPreviewMessage } from '@/model/room/previewMessage';
import type { RoomMessage } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { getRoomBodyPreview, setRoomBodyPreview } from '@/model/stores/roomListSnapshot';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  findRoomPreview,
  findStoredRoomPreview,
  type RoomPreviewResolver,
} from '@/sync/replica/rooms/findRoomPreview';

/**
 * The message that a list shows for a room: the latest, or an older one if the latest is only a
 * notice. Undefined while searching, if no earlier result is known.
 */
export function useRoomPreviewMessage(
  roomId: string,
  latest: RoomMessage | null | undefined,
  resolve: RoomPreviewResolver = findRoomPreview,
): RoomMessage | null | undefined {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const scope = `${accountId}/${roomId}`;
  /** The last result. Shown while a new search runs. */
  const lastResult = useRef<{ scope: string; message: RoomMessage | null }>(null);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const known =
    !latest || isRoomPreviewMessage(latest)
      ? (latest ?? null)
      : getRoomBodyPreview(accountId, roomId, latest);

  useEffect(() => {
    if (known !== undefined) lastResult.current = { scope, message: known };
    if (known !== undefined || !latest || !accountId) return;
    let phase: 'searching' | 'failed' | 'ended';
    /** Whether new messages may have been stored since the search began. */
    let isOutdated: boolean;
    const search = async () => {
      phase = 'searching';
      isOutdated = false;
      try {
        const message = await resolve(accountId, roomId, latest);
        if (phase === 'searching') setRoomBodyPreview(accountId, roomId, latest, message);
      } catch {
        const message = await findStoredRoomPreview(accountId, roomId, latest).catch(() => null);
        if (phase !== 'searching') return;
        phase = 'failed';
        if (message) lastResult.current = { scope, message };
        if (isOutdated) void search();
      }
      redraw();
    };
    void search();
    // If the search has failed, it is repeated when there may be new messages.
    const unsubscribe = subscribeRoomEvents((news) => {
      const mayHaveNew =
        news.event === 'room.sync.request' ||
        (news.event === 'room.replica.updated' && (news.roomId ?? roomId) === roomId);
      if (mayHaveNew) isOutdated = true;
      if (phase === 'failed' && mayHaveNew) void search();
    });
    return () => {
      phase = 'ended';
      unsubscribe();
    };
  }, [accountId, roomId, scope, latest, known, resolve]);

  if (known !== undefined) return known;
  return lastResult.current?.scope === scope ? lastResult.current.message : undefined;
}
