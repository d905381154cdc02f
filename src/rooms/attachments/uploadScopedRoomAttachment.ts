import { changeRoomAsGuest } from '@/service/scopedRoomApi';
import type { RoomAttachmentSource } from './roomAttachmentSource';
import { type RoomUploadSteps, uploadRoomAttachmentWith } from './uploadRoomAttachmentWith';

/**
 * Uploads a file for a guest, whose browser is signed in to this room only. `checkGuest` rejects if the browser no longer
 * has this guest's access.
 */
export function uploadScopedRoomAttachment(
  roomId: string,
  source: RoomAttachmentSource,
  checkGuest: () => Promise<void>,
  signal?: AbortSignal,
): Promise<string> {
  const change = changeRoomAsGuest(roomId);
  const steps: RoomUploadSteps = {
    async initialize(request) {
      await checkGuest();
      return change(
        (send) => send('POST /room-browser/attachments/init', {}, request),
        'repeatable',
      );
    },
    complete: (attachmentId) =>
      change(
        (send) => send('POST /room-browser/attachments/:attachmentId/complete', { attachmentId }),
        'repeatable',
      ),
  };
  return uploadRoomAttachmentWith(roomId, source, steps, signal);
}
