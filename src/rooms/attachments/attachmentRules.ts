import type { RoomMessage, RoomMessageAttachment } from '@/model/room/room';
import { serviceNow } from '@/service/http/serviceClock';

/** Includes the dot. A longer ending counts as part of the name. */
const LONGEST_EXTENSION = 12;

export const isRoomImageOnlyMessage = ({ deletedAt, text, attachments }: RoomMessage): boolean =>
  !deletedAt &&
  !text &&
  attachments.length > 0 &&
  attachments.every(({ mediaKind }) => mediaKind === 'image');

/** Splits off the extension, which stays visible when a long name is shortened. */
export function splitAttachmentName(name: string): { stem: string; ext: string } {
  const dot = name.lastIndexOf('.');
  const length = name.length - dot;
  return dot > 0 && length > 1 && length <= LONGEST_EXTENSION
    ? { stem: name.slice(0, dot), ext: name.slice(dot) }
    : { stem: name, ext: '' };
}

export const isRoomVideoAttachment = ({
  mediaKind,
  mimeType,
}: Pick<RoomMessageAttachment, 'mediaKind' | 'mimeType'>): boolean =>
  mediaKind === 'video' || mimeType.toLowerCase().startsWith('video/');

/**
 * Whether the text about an expired attachment says "image" or "attachment". Null if the attachment
 * has not expired.
 */
export function roomAttachmentExpiryKind(
  attachment: Pick<RoomMessageAttachment, 'mediaKind' | 'status' | 'expiresAt'>,
  now = serviceNow(),
): 'image' | 'attachment' | null {
  const hasExpired = Date.parse(attachment.expiresAt ?? '') <= now;
  if (attachment.status !== 'expired' && !hasExpired) return null;
  return attachment.mediaKind === 'image' ? 'image' : 'attachment';
}
