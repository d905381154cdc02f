import type { AgentAvatarDraft } from '@/agents/editor/avatarChange';
import { type DesktopPickedFile, pickDesktopFile } from '@/platform/desktopHost/files';
import { editToJpeg } from '@/platform/images';
import { buildSquareAvatarActions } from '@/ui/picture/avatarRules';

const MAX_BYTES = 10 * 1024 * 1024;

async function squareJpeg(bytes: Uint8Array<ArrayBuffer>): Promise<AgentAvatarDraft> {
  const file = new Blob([bytes]);
  const picture = await createImageBitmap(file);
  const { width, height } = picture;
  picture.close();
  const uri = URL.createObjectURL(file);
  try {
    return await editToJpeg(uri, buildSquareAvatarActions(width, height), 0.9);
  } finally {
    URL.revokeObjectURL(uri);
  }
}

/** Lets the person choose a picture on this computer. Returns a square JPEG, or null if they cancel. */
export async function pickDesktopAvatar(
  pick: () => Promise<Pick<DesktopPickedFile, 'size' | 'readBytes'> | null> = pickDesktopFile,
  render = squareJpeg,
): Promise<AgentAvatarDraft | null> {
  const file = await pick();
  if (!file) return null;
  if (file.size === 0 || file.size > MAX_BYTES) {
    throw new Error('Avatar image must be at most 10 MiB');
  }
  return render(await file.readBytes());
}
