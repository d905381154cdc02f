import { isBridgeSafePreviewUrl } from '@/chat-page/chatMsgToWeb';
import type { Attachment } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';

/** Lays the thumbnails that are on this device into a message. Without any it stays the same object. */
export function withCachedPreviews(
  message: ChatMessage,
  lookUp: (image: Attachment) => string | undefined,
): ChatMessage {
  const attachments = message.attachments?.map((attachment) => {
    const { previewData: own, ...image } = attachment;
    if (image.kind !== 'image' || isBridgeSafePreviewUrl(own)) return attachment;
    const previewData = lookUp(image);
    return isBridgeSafePreviewUrl(previewData) ? { ...image, previewData } : attachment;
  });
  const isChanged = attachments?.some((laid, index) => laid !== message.attachments?.[index]);
  return isChanged ? { ...message, attachments } : message;
}
