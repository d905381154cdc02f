import { saveToDownloads } from '@/platform/downloads';
import type { OutgoingFile } from '@/platform/files/types';
import type { MediaType, PictureStore } from './types';

/** Asks for permission to add to the photo library, but not to read it. Returns false if it is refused. */
export const requestPhotoLibraryWrite = async (_type: MediaType): Promise<boolean> => true;

/**
 * Adds a picture or a video to the photo library, and returns where the file is now. A browser has no photo
 * library, so the file is in the downloads.
 */
export async function addToPhotoLibrary(
  file: Pick<OutgoingFile, 'uri' | 'name'>,
): Promise<PictureStore> {
  await saveToDownloads(file);
  return 'downloads';
}
