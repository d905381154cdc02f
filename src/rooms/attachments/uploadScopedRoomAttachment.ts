import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { promptGuestRoomApi } from '@/service/scopedRoomApi';
import type { RoomAttachmentSource } from './roomAttachmentSource';
import { type RoomUploadSteps, uploadRoomAttachmentWith } from './uploadRoomAttachmentWith';

/** Uploads a file for a guest, whose browser is signed in to this room only. */
export function uploadScopedRoomAttachment(
  roomId: string,
  source: RoomAttachmentSource,
  signal?: AbortSignal,
): Promise<string> {
  const steps: RoomUploadSteps = {
    initialize: (request) =>
      promptGuestRoomApi(roomId, '/attachments/init', jsonRequest('POST', request)),
    complete: (attachmentId) =>
      promptGuestRoomApi(roomId, apiPath`/attachments/${attachmentId}/complete`, {
        method: 'POST',
      }),
  };
  return uploadRoomAttachmentWith(roomId, source, steps, signal);
}
