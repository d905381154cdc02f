/*
 * Turns a base64 PNG into a file in the cache folder and adds that file to the photo library.
 * Failures come back as message keys, with a separate one for a refused permission.
 */
import type { PlainMessageKey } from '@/i18n/keys';
import { base64ToBytes } from '@/model/text/base64';
import { cacheFolder } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import type { SharePurpose } from './roomShare';

const NAMES = { invite: 'vantorel-group-invite.png', open: 'vantorel-group.png' } as const;

/** Null once the picture is in the photo library, else what the person is told. */
export async function saveInviteCard(
  pngBase64: string,
  purpose: SharePurpose,
): Promise<PlainMessageKey | null> {
  if (!pngBase64) return 'contact_save_failed';
  // Comes before the write, so that without permission no file is made.
  if (!(await requestPhotoLibraryWrite('photo'))) return 'contact_save_permission';
  const name = NAMES[purpose];
  try {
    const folder = cacheFolder('room-invitations');
    await folder.write(name, base64ToBytes(pngBase64));
    // The library takes a file's address and not bytes, hence the detour through the cache.
    await addToPhotoLibrary({ uri: await folder.uriOf(name), name });
    return null;
  } catch {
    return 'contact_save_failed';
  }
}
