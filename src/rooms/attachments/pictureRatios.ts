import { uploadMediaKind } from '@/model/message/mediaTypes';
import { readPictureSize } from '@/platform/images';
import type { RoomAttachmentSource } from './roomAttachmentSource';

/**
 * The width of each picture divided by its height, by attachment id. Contains all pictures that were drawn
 * or sent since the app's start.
 */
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
