import type { OutgoingFile } from '@/platform/files/types';
import type { MediaType, PictureStore } from './types';

/** Loads the library only when it is needed, because loading fails in a build without the native module. */
const library = (): typeof import('expo-media-library') => require('expo-media-library');

export async function requestPhotoLibraryWrite(type: MediaType): Promise<boolean> {
  try {
    return (await library().requestPermissionsAsync(true, [type])).granted;
  } catch {
    return false;
  }
}

export async function addToPhotoLibrary({
  uri,
}: Pick<OutgoingFile, 'uri' | 'name'>): Promise<PictureStore> {
  await library().Asset.create(uri);
  return 'library';
}
