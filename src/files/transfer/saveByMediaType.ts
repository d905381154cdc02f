import { extensionOfMedia } from '@/files/fileTypes';
import { bareMimeType, isInlineImage } from '@/model/message/mediaTypes';
import type { MediaType } from '@/platform/photoLibrary/types';
import type { SaveFile } from './downloadRemoteFile';
import { type NativeSaveResult, saveNativeBytes, saveNativeMediaToLibrary } from './saveToDevice';

/** How the photo library stores the file, or null if it doesn't accept such files. */
export function getNativeMediaType(file: { name: string; mimeType: string }): MediaType | null {
  const type = bareMimeType(file.mimeType);
  if (isInlineImage(file) && type !== 'image/svg+xml') return 'photo';
  return type.startsWith('video/') ? 'video' : null;
}

/** Adds a missing extension, because the photo library recognises a file only by its extension. */
function nameInLibrary(name: string, mimeType: string): string {
  const extension = extensionOfMedia(bareMimeType(mimeType));
  return extension && !name.includes('.') ? `${name}.${extension}` : name;
}

/** Saves photos and videos to the photo library, and all other files to the downloads. */
export const saveByMediaType: SaveFile<NativeSaveResult> = (name, bytes, mimeType) => {
  const type = getNativeMediaType({ name, mimeType });
  const saveAsFile = () => saveNativeBytes(name, bytes, mimeType);
  if (!type) return saveAsFile();
  // An iPhone's photo library refuses videos that it can't play, such as WebM.
  return saveNativeMediaToLibrary(nameInLibrary(name, mimeType), bytes, type).catch(saveAsFile);
};
