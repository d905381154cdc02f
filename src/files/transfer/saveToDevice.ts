import { keyedQueue } from '@/model/async/keyedQueue';
import { lastSegment } from '@/model/text/fileName';
import { saveToDownloads } from '@/platform/downloads';
import { cacheFolder } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import type { MediaType, PictureStore } from '@/platform/photoLibrary/types';
import { shareFile } from '@/platform/shareFile';

export type DocumentSaveResult = 'downloads' | 'share';
export type MediaSaveResult = PictureStore | 'permission-denied';
export type NativeSaveResult = DocumentSaveResult | MediaSaveResult;

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Marks that change the direction of text. With them, a file manager would show the program
 * `photo[U+202E]gnp.apk` as "photokpa.png".
 */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** Names come from machines, even those of other people. So a name must not lead out of the app's folder. */
function safeName(given: string): string {
  const name = lastSegment(given).replace(DIRECTION_MARKS, '');
  return ['', '.', '..'].includes(name) ? 'download' : shortened(name);
}

/**
 * The greatest length of a file name. Android counts bytes, and a Chinese character has three of them.
 * Computers count characters, so a name from a machine may be too long for a phone.
 */
const LONGEST_NAME = 255;

/** Shortens a name, but keeps its extension, by which the phone recognises the file. */
function shortened(name: string): string {
  const ending = /\.\w{1,16}$/.exec(name)?.[0] ?? '';
  const stem = [...name.slice(0, name.length - ending.length)].slice(0, LONGEST_NAME);
  while (new TextEncoder().encode(stem.join('') + ending).length > LONGEST_NAME) stem.pop();
  return stem.join('') + ending;
}

/** Writes a file into the cache, to be shared or copied from there. Replaces a file of the same name. */
export async function writeNativeTempFile(fileName: string, bytes: Bytes) {
  const folder = cacheFolder('downloads');
  const name = safeName(fileName);
  await folder.remove(name);
  await folder.write(name, bytes);
  // A full phone may write only the beginning of the file, without an error.
  const written = await folder.find(name);
  if (written?.size !== bytes.length) throw new Error('No space left on device');
  return { name, uri: await folder.uriOf(name) };
}

/** Files are copied one after another. Otherwise two files of the same name could replace each other. */
const copying = keyedQueue();
const inTurn = <Result>(copy: () => Promise<Result>) => copying.run('downloads', copy);

/** Saves into the phone's downloads. If that isn't possible, the share sheet opens. */
export async function saveNativeBytes(
  fileName: string,
  bytes: Bytes,
  mimeType: string,
): Promise<DocumentSaveResult> {
  const { isSaved, ...file } = await inTurn(async () => {
    const written = { ...(await writeNativeTempFile(fileName, bytes)), mimeType };
    const place = await saveToDownloads(written).catch((error) =>
      console.warn(
        '[file-download] Android document save failed; using share sheet',
        (error instanceof Error && error.message) || 'unknown error',
      ),
    );
    return { ...written, isSaved: place === 'saved' };
  });
  if (isSaved) return 'downloads';
  await shareFile(file);
  return 'share';
}

export async function saveNativeMediaToLibrary(
  fileName: string,
  bytes: Bytes,
  type: MediaType,
): Promise<MediaSaveResult> {
  if (!(await requestPhotoLibraryWrite(type))) return 'permission-denied';
  return inTurn(async () => addToPhotoLibrary(await writeNativeTempFile(fileName, bytes)));
}

export const saveNativeImageToLibrary = (fileName: string, bytes: Bytes) =>
  saveNativeMediaToLibrary(fileName, bytes, 'photo');
