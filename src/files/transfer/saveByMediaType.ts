import { extensionOfMedia } from '@/files/fileTypes';
import { bareMimeType, isInlineImage } from '@/model/message/mediaTypes';
import type { MediaType } from '@/platform/photoLibrary/types';
import type { SaveFile } from './downloadRemoteFile';
import { type NativeSaveResult, saveNativeBytes, saveNativeMediaToLibrary } from './saveToDevice';

/** Gives null for what the photo library does not take. */
export function getNativeMediaType(file: { name: string; mimeType: string }): MediaType | null {
  const type = bareMimeType(file.mimeType);
  if (isInlineImage(file) && type !== 'image/svg+xml') return 'photo';
  return type.startsWith('video/') ? 'video' : null;
}

/** The photo library knows what a file is by its extension alone. */
function nameInLibrary(name: string, mimeType: string): string {
  const extension = extensionOfMedia(bareMimeType(mimeType));
  return extension && !name.includes('.') ? `${name}.${extension}` : name;
}

/** Photos and videos go to the photo library, all else to the downloads. */
export const saveByMediaType: SaveFile<NativeSaveResult> = (name, bytes, mimeType) => {
  const type = getNativeMediaType({ name, mimeType });
  const saveAsFile = () => saveNativeBytes(name, bytes, mimeType);
  if (!type) return saveAsFile();
  // An iPhone's library refuses kinds of videos that it cannot play, as WebM.
  return saveNativeMediaToLibrary(nameInLibrary(name, mimeType), bytes, type).catch(saveAsFile);
};
