import { bareMimeType, isInlineImage } from '@/model/message/attachment';
import type { MediaType } from '@/platform/photoLibrary/types';
import type { SaveFile } from './downloadRemoteFile';
import { withExtension } from './fileNames';
import { type NativeSaveResult, saveNativeBytes, saveNativeMediaToLibrary } from './saveToDevice';

/** None for what the photo library does not take. */
export function getNativeMediaType(file: { name: string; mimeType: string }): MediaType | null {
  const type = bareMimeType(file.mimeType);
  if (isInlineImage(file) && type !== 'image/svg+xml') return 'photo';
  return type.startsWith('video/') ? 'video' : null;
}

/** Photos and videos go to the photo library, all else to the downloads. */
export const saveByMediaType: SaveFile<NativeSaveResult> = (name, bytes, mimeType) => {
  const type = getNativeMediaType({ name, mimeType });
  // The library knows what a file is by its extension alone.
  return type
    ? saveNativeMediaToLibrary(withExtension(name, bareMimeType(mimeType)), bytes, type)
    : saveNativeBytes(name, bytes, mimeType);
};
