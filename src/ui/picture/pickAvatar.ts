import { editToJpeg } from '@/platform/images';
import { pickImageToCrop } from '@/platform/pickers';
import { buildSquareAvatarActions } from './avatarRules';

/**
 * Lets the person choose the picture of a profile or an agent, and returns it as a square JPEG. Returns
 * null if the person cancels. Throws an error for a file that is not a picture.
 */
export async function pickAvatar(): Promise<Uint8Array<ArrayBuffer> | null> {
  const picked = await pickImageToCrop();
  if (!picked) return null;
  return editToJpeg(picked.uri, buildSquareAvatarActions(picked.width, picked.height), 0.9);
}
