import { createHash, randomUUID } from 'node:crypto';
import type { RoomMessageAttachment } from '@/model/room/room';
import type { Rooms } from './rooms';
import type { RoomAttachmentFile } from './storedRoom';

export type FileDescription = Pick<RoomMessageAttachment, 'name' | 'mediaKind' | 'mimeType'>;

export const sha256Of = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');

/** Adds a file whose content has not been uploaded yet. */
export function registerFile(
  rooms: Rooms,
  roomId: string,
  file: FileDescription & { byteSize: number; sha256: string },
): RoomAttachmentFile {
  const { name, mediaKind, mimeType, byteSize, sha256 } = file;
  const attachment = {
    attachmentId: `attachment_${randomUUID()}`,
    name,
    mediaKind,
    mimeType,
    byteSize: String(byteSize),
    status: 'uploading',
    expiresAt: null,
  };
  const announced = { roomId, sha256, attachment };
  rooms.files.set(attachment.attachmentId, announced);
  return announced;
}

export function storeFile(
  rooms: Rooms,
  roomId: string,
  description: FileDescription,
  bytes: Buffer,
): RoomMessageAttachment {
  const measures = { byteSize: bytes.length, sha256: sha256Of(bytes) };
  const file = registerFile(rooms, roomId, { ...description, ...measures });
  file.bytes = bytes;
  file.attachment.status = 'ready';
  return file.attachment;
}
