import { stripAttachmentRefs } from '@/model/message/attachment';
import {
  getChatOutboundMessages,
  isUnsent,
  type OutboundChatMessage,
} from '@/storage/documents/chatOutbound';

export const unsentMessages = (accountId: string, sessionId: string): OutboundChatMessage[] =>
  getChatOutboundMessages(accountId, sessionId).filter(isUnsent);

/** The text as the user has typed it. */
export const typedText = ({ content, attachments = [] }: OutboundChatMessage): string =>
  stripAttachmentRefs(content, attachments);
