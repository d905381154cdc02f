import { uploadMediaKind } from '@/model/message/mediaTypes';
import { readPictureSize } from '@/platform/images';
import type { RoomAttachmentSource } from './roomAttachmentSource';

/** The widths, divided by the heights, of the pictures that were drawn or sent since the start. */
export const pictureRatios = new Map<string, number>();

/** A picture that was just sent has its final size in the room before it is loaded from there. */
export async function noteRatio(
  attachmentId: string,
  { uri, name, mimeType }: RoomAttachmentSource,
): Promise<void> {
  if (!uri || uploadMediaKind({ name, mimeType }) !== 'image') return;
  try {
    const { width, height } = await readPictureSize(uri);
    pictureRatios.set(attachmentId, width / height);
  } catch {
    // It gets its size when it is drawn.
  }
}
