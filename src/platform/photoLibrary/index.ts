import { saveToDownloads } from '@/platform/downloads';
import type { OutgoingFile } from '@/platform/files/types';
import type { MediaType } from './types';

/** Asks for permission to add to the photo library, but not to read it. Returns false if it is refused. */
export const requestPhotoLibraryWrite = async (_type: MediaType): Promise<boolean> => true;

/** Adds a picture or a video to the photo library. A browser downloads the file instead. */
export async function addToPhotoLibrary(file: Pick<OutgoingFile, 'uri' | 'name'>): Promise<void> {
  await saveToDownloads(file);
}
