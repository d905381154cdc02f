import { extensionOfMedia } from '@/files/fileTypes';
import type { FileUploadSource } from '@/files/transfer/upload';
import { inferMimeTypeFromName } from '@/model/message/mediaTypes';
import { base64ToBytes } from '@/model/text/base64';
import { addressOfFile, readChosenFile } from '@/platform/fileDrop';
import { readFileBytes, readFileSize } from '@/platform/files';
import type { PickerFile } from '@/platform/pickers';
import type { ChatUploadSource } from './uploadTask';

export function documentSource({ uri, name, mimeType, size }: PickerFile): ChatUploadSource {
  const named = name ?? '';
  return { uri, name: named, mimeType: mimeType || inferMimeTypeFromName(named), size: size ?? 0 };
}

/** A file that was chosen in a browser. A picture gets an address, from which its thumbnail is made. */
export function browserFileSource(given: FileUploadSource): ChatUploadSource {
  const { name, type: mimeType, size, relativePath } = given;
  const file = given as File;
  const source = documentSource({ uri: '', name, mimeType, size });
  const isPicture = source.mimeType.startsWith('image/');
  return {
    ...source,
    ...(isPicture && !relativePath && { uri: addressOfFile(file) }),
    ...(relativePath && { relativePath }),
    readBytes: () => readChosenFile(file),
  };
}

/**
 * Leaves out the size. Android may hand over a converted copy of a picture with the size of the original, and
 * `readSource` would reject it.
 */
export function mediaSources(items: readonly PickerFile[], pickedAt: number): ChatUploadSource[] {
  return items.map(({ uri, name, mimeType = '', type }, index) => {
    const isVideo = type === 'video' || mimeType.startsWith('video/');
    const extension = extensionOfMedia(mimeType) ?? (isVideo ? 'mp4' : 'jpg');
    const invented = `${isVideo ? 'video' : 'image'}_${pickedAt}_${index + 1}.${extension}`;
    return documentSource({ uri, name: name || invented, mimeType });
  });
}

/** In bytes; 0 if unknown. */
export const sizeOfSource = async ({ size, uri }: ChatUploadSource): Promise<number> =>
  size || (uri ? readFileSize(uri) : 0);

export async function readSource(source: ChatUploadSource): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await bytesOf(source);
  if (source.size > 0 && bytes.length !== source.size) throw new Error('Attachment size changed');
  return bytes;
}

function bytesOf(source: ChatUploadSource) {
  const { base64Data, uri } = source;
  if (source.readBytes) return source.readBytes();
  if (base64Data !== undefined) return base64ToBytes(base64Data.replace(/^data:.*?;base64,/, ''));
  if (uri) return readFileBytes(uri);
  throw new Error('Missing upload data');
}
