import { guessMimeType, UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import type { FileUploadSource } from '@/files/transfer/upload';
import { addressOfFile, readChosenFile } from '@/platform/fileDrop';
import { readFileBytes, readFileSize } from '@/platform/files';
import type { PickerFile } from '@/platform/pickers';

type Bytes = Uint8Array<ArrayBuffer>;

/** A file chosen for upload. Its bytes come from `readBytes`, else `file`, else `uri`. */
export interface RoomAttachmentSource {
  name: string;
  /** Empty if the picker doesn't know the type. */
  mimeType: string;
  /** The size reported by the picker; 0 if unknown. */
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

/**
 * A picked picture or video. The reported size is ignored, because Android may report the size of
 * the original instead of the picked copy.
 */
export const buildNativeRoomPickedMedia = (picked: PickerFile, pickedAt: number, index: number) =>
  buildRoomPickedDocument({
    ...picked,
    name: picked.name || `media_${pickedAt}_${index + 1}`,
    size: 0,
  });

/** A dropped file. Files can only be dropped in a browser, where each is a `File`. */
export const droppedRoomFile = (dropped: FileUploadSource): RoomAttachmentSource => ({
  file: dropped as File,
  name: dropped.name,
  mimeType: guessMimeType(dropped.name),
  size: dropped.size,
  uri: addressOfFile(dropped as File),
});

/** Whether the file can be read. A file from a stored draft may be known by its name only. */
export const isOnDevice = ({ readBytes, file, uri }: RoomAttachmentSource): boolean =>
  !!(readBytes || file || uri);

/** The size if it is known before reading the file; otherwise 0. */
export async function roomAttachmentSize(source: RoomAttachmentSource): Promise<number> {
  if (source.size > 0 || source.readBytes) return source.size;
  return source.file?.size ?? (source.uri ? readFileSize(source.uri) : 0);
}

export async function readRoomAttachmentBytes(source: RoomAttachmentSource): Promise<Bytes> {
  if (source.readBytes) return source.readBytes();
  if (source.file) return readChosenFile(source.file);
  if (source.uri) return readFileBytes(source.uri);
  throw new Error('missing_attachment_data');
}

/**
 * The body of an upload. In a browser, this is the chosen `File`, which is read piece by piece
 * while sending. `bytes` would be copied first, and the page would freeze meanwhile.
 */
export const roomAttachmentBody = (source: RoomAttachmentSource, bytes: Bytes): Blob | Bytes =>
  source.readBytes ? bytes : (source.file ?? bytes);
