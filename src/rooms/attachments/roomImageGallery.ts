import type { RoomMessageAttachment } from '@/model/room/room';
import { roomAttachmentExpiryKind } from '@/rooms/roomMemberRules';

export interface RoomImageGallery {
  images: (RoomMessageAttachment & { key: string })[];
  initialIndex: number;
}

/** The pictures of a message that can still be seen, open at one of them; null without any. */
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
