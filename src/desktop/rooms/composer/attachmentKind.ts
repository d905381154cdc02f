import { isHeicFile } from '@/model/message/mediaTypes';

export type DesktopRoomAttachmentKind = 'media' | 'file';

/** HEIC is a picture that travels as a file, so it is taken for either. */
export function acceptsDesktopRoomAttachmentKind(
  mimeType: string,
  kind: DesktopRoomAttachmentKind,
  name: string,
): boolean {
  if (isHeicFile({ name, mimeType })) return true;
  return /^(image|video)\//i.test(mimeType) === (kind === 'media');
}
