import type { OutgoingFile } from '@/platform/files/types';
import type { MediaType } from './types';

/** Throws an error in a build without the native module. */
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
}: Pick<OutgoingFile, 'uri' | 'name'>): Promise<void> {
  await library().Asset.create(uri);
}
