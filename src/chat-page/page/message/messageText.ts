import type { ChatWebViewMessage } from '@/chat-page/channel';
import { stripInlinePreviewAttachmentRefs } from '@/model/message/attachment';
import { isLocalResourceHref } from '@/model/message/localResource';
import { maskMarkup } from '@/model/text/maskMarkup';

const IMAGE_REFERENCE_LINE = /^[ \t]*!\[[^\]\n]*\]\((<[^>\n]+>|[^)\s]+)\)[ \t]*$/gm;
const WORKER_LINK = /^\s*\[(?:\\[\s\S]|[^\]\\])+\]\(vantorel:\/\/session\/(sess_worker_[^)]+)\)/;

/** The text that is shown and copied. It lacks references to images that are shown above the text. */
export function displayText(message: ChatWebViewMessage): string {
  const { role, content, question, attachments } = message;
  if (question) return question.content;
  const text = stripInlinePreviewAttachmentRefs(content, attachments);
  if (role !== 'user' || !text.includes('![')) return text;
  const { masked, restore } = maskMarkup(text, []);
  const rest = masked.replace(IMAGE_REFERENCE_LINE, (line, target: string) =>
    isLocalResourceHref(restore(target)) ? '' : line,
  );
  return rest === masked ? text : restore(rest.replace(/\n{3,}/g, '\n\n')).trim();
}

export function isToolMessage({ role, toolCalls, content, status }: ChatWebViewMessage): boolean {
  return role === 'agent' && !!toolCalls?.length && !content && status !== 'error';
}

/** Whether a message can be the answer of its turn. */
export function isFinalAgentMessage(message: ChatWebViewMessage): boolean {
  if (message.role !== 'agent' || isToolMessage(message)) return false;
  const { content, attachments, status, channelDelivery, wechatRpaDelivery } = message;
  return (
    status === 'error' || !!(content || attachments?.length || channelDelivery || wechatRpaDelivery)
  );
}

/** The id of the worker on which a manager reports with this message. Undefined for any other message. */
export const reportedWorkerId = ({ role, content }: ChatWebViewMessage): string | undefined =>
  role === 'agent' ? WORKER_LINK.exec(content)?.[1] : undefined;

export const isWorkerSessionMessage = (message: ChatWebViewMessage): boolean =>
  reportedWorkerId(message) !== undefined;
