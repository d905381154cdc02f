import { base64ToBytes } from '@/model/text/base64';
import { cacheFolder } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import type { SharePurpose } from './roomShare';

const NAMES = { invite: 'vantorel-group-invite.png', open: 'vantorel-group.png' } as const;

/** Whether the picture is in the photo library now. */
export async function saveInviteCard(pngBase64: string, purpose: SharePurpose): Promise<boolean> {
  if (!pngBase64 || !(await requestPhotoLibraryWrite('photo'))) return false;
  const name = NAMES[purpose];
  try {
    const folder = cacheFolder('room-invitations');
    await folder.write(name, base64ToBytes(pngBase64));
    await addToPhotoLibrary({ uri: await folder.uriOf(name), name });
    return true;
  } catch {
    return false;
  }
}
