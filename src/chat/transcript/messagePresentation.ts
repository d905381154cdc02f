import type { TFunction } from 'i18next';
import { isBridgeSafePreviewUrl } from '@/chat-page/chatMsgToWeb';
import type { Attachment } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import { isRecord } from '@/model/value/isRecord';

const LONGEST_ERROR = 2000;
const STATUS_AND_BODY = /^(\d{3}):\s*(\{.*\})$/s;

/** If the agent's answer is only an error of the AI model's service, replaces it by a sentence. */
export function presentAgentUpstreamError(content: string, t: TFunction): string {
  const [, status, json] =
    (content.length <= LONGEST_ERROR && STATUS_AND_BODY.exec(content.trim())) || [];
  if (!status || !json) return content;
  try {
    const body = JSON.parse(json);
    const error: unknown = body.error ?? body;
    const isUpstream =
      isRecord(error) && error.type === 'upstream_error' && typeof error.message === 'string';
    return isUpstream ? t('agent_upstream_unavailable', { status }) : content;
  } catch {
    return content;
  }
}

/** Adds the thumbnails that this device has. A message that gets none stays the same object. */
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
  const isChanged = attachments?.some((next, index) => next !== message.attachments?.[index]);
  return isChanged ? { ...message, attachments } : message;
}
