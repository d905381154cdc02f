import { pickRoomFiles, pickRoomMedia } from '@/rooms/composer/accountRoomComposer';
import { acceptsDesktopRoomAttachmentKind, type DesktopRoomAttachmentKind } from './attachmentKind';

/** Fails for a file of the other kind, which a dialog may let through. */
export async function pickDesktopRoomFiles(kind: DesktopRoomAttachmentKind) {
  const picked = await (kind === 'media' ? pickRoomMedia() : pickRoomFiles());
  const isWanted = ({ mimeType, name }: (typeof picked)[number]) =>
    acceptsDesktopRoomAttachmentKind(mimeType, kind, name);
  if (!picked.every(isWanted)) throw new Error('desktop_room_attachment_type_mismatch');
  return picked;
}
