import { uploadMediaKind } from '@/model/message/mediaTypes';
import { readPictureSize } from '@/platform/images';
import type { RoomAttachmentSource } from './roomAttachmentSource';

/** Width divided by height of the pictures drawn or sent since the app's start, by attachment id. */
export const pictureRatios = new Map<string, number>();

/** Measures a picture that was just sent, so that its row has the right size at once. */
export async function noteRatio(
  attachmentId: string,
  { uri, name, mimeType }: RoomAttachmentSource,
): Promise<void> {
  if (!uri || uploadMediaKind({ name, mimeType }) !== 'image') return;
  try {
    const { width, height } = await readPictureSize(uri);
    pictureRatios.set(attachmentId, width / height);
  } catch {
    // Measured later, when the picture is drawn.
  }
}
