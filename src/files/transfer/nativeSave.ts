import { saveToDownloads } from '@/platform/downloads';
import { cacheFolder } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import type { MediaType } from '@/platform/photoLibrary/types';
import { shareFile } from '@/platform/shareFile';
import { lastSegment } from './fileNames';

export type DocumentSaveResult = 'downloads' | 'share';
export type MediaSaveResult = 'library' | 'permission-denied';
export type NativeSaveResult = DocumentSaveResult | MediaSaveResult;

type Bytes = Uint8Array<ArrayBuffer>;

/** Names come from other people's machines, and must not lead to another folder of the app. */
function safeName(given: string): string {
  const name = lastSegment(given);
  return ['', '.', '..'].includes(name) ? 'download' : name;
}

/** Every file leaves the app from this folder of the cache. Replaces one of the same name. */
export async function writeNativeTempFile(fileName: string, bytes: Bytes) {
  const folder = cacheFolder('downloads');
  const name = safeName(fileName);
  await folder.remove(name);
  await folder.write(name, bytes);
  return { name, uri: await folder.uriOf(name) };
}

/** Into the phone's downloads; where that cannot be done, the share sheet opens with the file. */
export async function saveNativeBytes(
  fileName: string,
  bytes: Bytes,
  mimeType: string,
): Promise<DocumentSaveResult> {
  const file = { ...(await writeNativeTempFile(fileName, bytes)), mimeType };
  try {
    if ((await saveToDownloads(file)) === 'saved') return 'downloads';
  } catch (error) {
    console.warn(
      '[file-download] Android document save failed; using share sheet',
      (error instanceof Error && error.message) || 'unknown error',
    );
  }
  await shareFile(file);
  return 'share';
}

export async function saveNativeMediaToLibrary(
  fileName: string,
  bytes: Bytes,
  type: MediaType,
): Promise<MediaSaveResult> {
  if (!(await requestPhotoLibraryWrite(type))) return 'permission-denied';
  await addToPhotoLibrary(await writeNativeTempFile(fileName, bytes));
  return 'library';
}

export const saveNativeImageToLibrary = (fileName: string, bytes: Bytes) =>
  saveNativeMediaToLibrary(fileName, bytes, 'photo');
