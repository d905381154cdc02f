import type { RoomMessageAttachment } from '@/model/room/room';
import { roomAttachmentExpiryKind } from './attachmentRules';

export interface RoomImageGallery {
  images: (RoomMessageAttachment & { key: string })[];
  initialIndex: number;
}

/** The gallery of a message's pictures, without the expired ones. Null if no picture is left. */
export function roomImageGallery(
  attachments: readonly RoomMessageAttachment[],
  pressedId: string,
): RoomImageGallery | null {
  const images = attachments
    .filter((one) => one.mediaKind === 'image' && !roomAttachmentExpiryKind(one))
    .map((one) => ({ ...one, key: one.attachmentId }));
  if (images.length === 0) return null;
  return { images, initialIndex: images.findIndex(({ key }) => key === pressedId) };
}
