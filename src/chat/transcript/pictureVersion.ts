import type { ChatMessage } from '@/model/message/chatMessage';
import type { PictureVersion } from '@/sync/previews/imagePreview';

/** Tells the picture of this message apart from others that were at the same path before or after it. */
export function pictureVersion(
  { id, role, attachments }: ChatMessage,
  path: string,
  isUnfinished = false,
): PictureVersion {
  const upload = role === 'user' && attachments?.find((attachment) => attachment.path === path);
  return upload ? { sha256: upload.sha256 } : { shownIn: { id, isUnfinished } };
}
