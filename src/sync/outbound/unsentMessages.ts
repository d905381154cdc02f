import { stripAttachmentRefs } from '@/model/message/attachment';
import {
  getChatOutboundMessages,
  type OutboundChatMessage,
} from '@/storage/documents/chatOutbound';
import { isUnacknowledged } from './outgoingMessage';

/** Messages that the user has sent, but that the machine has not confirmed yet, or that the user has stopped. */
export const unsentMessages = (accountId: string, sessionId: string): OutboundChatMessage[] =>
  getChatOutboundMessages(accountId, sessionId).filter(
    (message) => message.stopped || (isUnacknowledged(message) && !message.withdrawn),
  );

/** The text as the user has typed it. */
export const typedText = ({ content, attachments = [] }: OutboundChatMessage): string =>
  stripAttachmentRefs(content, attachments);
