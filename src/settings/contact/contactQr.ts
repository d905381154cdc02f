import { assetFileUri } from '@/platform/assets';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';

/** A deployment puts the code of its own WeChat group in this file's place. */
export const CONTACT_QR_IMAGE: number = require('./contact-qr.jpg');

export async function saveContactQr(): Promise<'saved' | 'permission-denied'> {
  if (!(await requestPhotoLibraryWrite('photo'))) return 'permission-denied';
  const uri = await assetFileUri(CONTACT_QR_IMAGE);
  if (!uri) throw new Error('QR image unavailable');
  await addToPhotoLibrary({ uri, name: 'vantorel-contact.jpg' });
  return 'saved';
}
