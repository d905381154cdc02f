import { guessMimeType, UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import type { FileUploadSource } from '@/files/transfer/upload';
import { addressOfFile } from '@/platform/fileDrop';
import { readFileBytes, readFileSize } from '@/platform/files';
import type { PickerFile } from '@/platform/pickers';

type Bytes = Uint8Array<ArrayBuffer>;

/** A file chosen for upload. Its bytes come from the first of `readBytes`, `file` and `uri`. */
export interface RoomAttachmentSource {
  name: string;
  /** Empty where the picker does not know it. */
  mimeType: string;
  /** The size that the picker has reported; 0 when it has not. */
  size: number;
  readBytes?(): Bytes | Promise<Bytes>;
  file?: Blob;
  uri?: string;
}

export const buildRoomPickedDocument = (picked: PickerFile): RoomAttachmentSource => ({
  uri: picked.uri,
  file: picked.file,
  name: picked.name || 'file',
  mimeType: picked.mimeType || UNKNOWN_MIME_TYPE,
  size: picked.size ?? 0,
});

/** No size is given: Android may tell that of the original, and hand over a converted copy. */
export const buildNativeRoomPickedMedia = (picked: PickerFile, pickedAt: number, index: number) =>
  buildRoomPickedDocument({
    ...picked,
    name: picked.name || `media_${pickedAt}_${index + 1}`,
    size: 0,
  });

/** A file that was dropped on the page is a browser's own. */
export const droppedRoomFile = (dropped: FileUploadSource): RoomAttachmentSource => ({
  file: dropped as File,
  name: dropped.name,
  mimeType: guessMimeType(dropped.name),
  size: dropped.size,
  uri: addressOfFile(dropped as File),
});

/** What is known before anything is read; 0 when nothing is. */
export async function roomAttachmentSize(source: RoomAttachmentSource): Promise<number> {
  if (source.size > 0 || source.readBytes) return source.size;
  return source.file?.size ?? (source.uri ? readFileSize(source.uri) : 0);
}

export async function readRoomAttachmentBytes(source: RoomAttachmentSource): Promise<Bytes> {
  if (source.readBytes) return source.readBytes();
  if (source.file) return new Uint8Array(await source.file.arrayBuffer());
  if (source.uri) return readFileBytes(source.uri);
  throw new Error('missing_attachment_data');
}

/**
 * The body of an upload. A browser that gets its own file reads it piece by piece while sending. It would
 * copy all `bytes` first, and the page would stand still until then.
 */
export const roomAttachmentBody = (source: RoomAttachmentSource, bytes: Bytes): Blob | Bytes =>
  source.readBytes ? bytes : (source.file ?? bytes);
