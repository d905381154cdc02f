import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { noteRatio } from './pictureRatios';
import type { RoomAttachmentSource } from './roomAttachmentSource';
import { type RoomUploadSteps, uploadRoomAttachmentWith } from './uploadRoomAttachmentWith';

/** Uploads a file for the signed-in user. Resolves to its attachment id. */
export async function uploadRoomAttachment(
  roomId: string,
  source: RoomAttachmentSource,
  signal?: AbortSignal,
): Promise<string> {
  const steps: RoomUploadSteps = {
    initialize: (request) => roomAccountClient.initializeAttachment(roomId, request),
    complete: (attachmentId) => roomAccountClient.completeAttachment(roomId, attachmentId),
  };
  const attachmentId = await uploadRoomAttachmentWith(roomId, source, steps, signal);
  // Measures a picture, so that its message has the right height at once.
  void noteRatio(attachmentId, source);
  return attachmentId;
}
