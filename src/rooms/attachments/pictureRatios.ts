import { uploadMediaKind } from '@/model/message/mediaTypes';
import { readPictureSize } from '@/platform/images';
import type { RoomAttachmentSource } from './roomAttachmentSource';

/**
 * Width divided by height for the pictures drawn or sent since the app was started, by attachment
 * id.
 */
export const pictureRatios = new Map<string, number>();

/**
 * Measures a picture that was just sent, so that its row has the right size before the picture is
 * drawn.
 */
export async function noteRatio(
  attachmentId: string,
  { uri, name, mimeType }: RoomAttachmentSource,
): Promise<void> {
  if (!uri || uploadMediaKind({ name, mimeType }) !== 'image') return;
  try {
    const { width, height } = await readPictureSize(uri);
    pictureRatios.set(attachmentId, width / height);
  } catch {
    // The picture is measured when it is drawn.
  }
}
