import { apiPath, jsonRequest } from '@/service/apiRequests';
import { scopedRoomApi } from '@/service/scopedRoomApi';
import type { RoomAttachmentSource } from './roomAttachmentSource';
import { uploadRoomAttachmentWith } from './uploadRoomAttachmentWith';

/** As a browser that is signed in to this room alone. */
export const uploadScopedRoomAttachment = (roomId: string, source: RoomAttachmentSource) =>
  uploadRoomAttachmentWith(roomId, source, {
    initialize: (request) =>
      scopedRoomApi(roomId, '/attachments/init', jsonRequest('POST', request)),
    complete: (attachmentId) =>
      scopedRoomApi(roomId, apiPath`/attachments/${attachmentId}/complete`, { method: 'POST' }),
  });
