import { guessMimeType } from '@/files/fileTypes';
import { pickDesktopFile } from '@/platform/desktopHost/files';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import { acceptsDesktopRoomAttachmentKind, type DesktopRoomAttachmentKind } from './attachmentKind';

/** One file, or none when the person calls it off. The host's dialog lets through either kind. */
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
