import { isInlineImage } from '@/model/message/mediaTypes';
import type { LoadRoomAttachmentPreview } from '@/rooms/attachments/roomAttachmentDownload';
import type { RoomPendingAttachment } from './roomComposerContents';

export type RoomDraftImage = RoomPendingAttachment & { key: string };

export interface RoomDraftImageGallery {
  images: RoomDraftImage[];
  initialIndex: number;
}

export const canPreviewRoomDraftImage = (attachment: RoomPendingAttachment): boolean =>
  isInlineImage(attachment) && !!(attachment.uri || attachment.attachmentId);

/** Null if the attachment with this id is no picture that can be shown. */
export function buildRoomDraftImageGallery(
  attachments: readonly RoomPendingAttachment[],
  id: string,
): RoomDraftImageGallery | null {
  const images = attachments
    .filter(canPreviewRoomDraftImage)
    .map((image) => ({ ...image, key: image.id }));
  const initialIndex = images.findIndex(({ key }) => key === id);
  return initialIndex < 0 ? null : { images, initialIndex };
}

/** Resolves to the picture's address: the picked file or, after a restart, the uploaded one. */
export async function loadRoomDraftImage(
  roomId: string,
  image: RoomPendingAttachment,
  loadPreview: LoadRoomAttachmentPreview,
  signal?: AbortSignal,
): Promise<string> {
  if (signal?.aborted) throw new Error('room_draft_preview_aborted');
  if (image.uri) return image.uri;
  if (!image.attachmentId) throw new Error('room_draft_preview_unavailable');
  return loadPreview(roomId, image.attachmentId, signal);
}
