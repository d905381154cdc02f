import { guessMimeType } from '@/files/fileTypes';
import { isHeicFile } from '@/model/message/mediaTypes';
import { pickDesktopFile } from '@/platform/desktopHost/files';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';

export type DesktopRoomAttachmentKind = 'media' | 'file';

/** A HEIC picture is sent as a file, so it is accepted as either kind. */
export function acceptsDesktopRoomAttachmentKind(
  mimeType: string,
  kind: DesktopRoomAttachmentKind,
  name: string,
): boolean {
  if (isHeicFile({ name, mimeType })) return true;
  return /^(image|video)\//i.test(mimeType) === (kind === 'media');
}

/**
 * Returns an empty list if the person cancels. The host's dialog offers all files, so the chosen file's
 * kind is checked here.
 */
export async function pickDesktopRoomAttachment(
  kind: DesktopRoomAttachmentKind,
): Promise<RoomAttachmentSource[]> {
  const picked = await pickDesktopFile();
  if (!picked) return [];
  const { name, size, readBytes } = picked;
  const mimeType = guessMimeType(name);
  if (!acceptsDesktopRoomAttachmentKind(mimeType, kind, name)) {
    throw new Error('desktop_room_attachment_type_mismatch');
  }
  return [{ name, mimeType, size, readBytes }];
}
