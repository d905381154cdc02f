import { editToJpeg } from '@/platform/images';
import { pickImageToCrop } from '@/platform/pickers';
import { buildSquareAvatarActions } from './avatarRules';

/**
 * Lets the person choose the picture of a profile or an agent, and gives it as a square JPEG. Null
 * when they cancel. Fails for a file that is no picture.
 */
export async function pickAvatar(): Promise<Uint8Array<ArrayBuffer> | null> {
  const picked = await pickImageToCrop();
  if (!picked) return null;
  return editToJpeg(picked.uri, buildSquareAvatarActions(picked.width, picked.height), 0.9);
}
