import { stripAttachmentRefs } from '@/model/message/attachment';
import {
  getChatOutboundMessages,
  type OutboundChatMessage,
} from '@/storage/documents/chatOutbound';
import { isUnacknowledged } from './outgoingMessage';

/** What was sent in a session and has not reached its machine, as far as this device knows. */
export const unsentMessages = (accountId: string, sessionId: string): OutboundChatMessage[] =>
  getChatOutboundMessages(accountId, sessionId).filter(
    (message) => isUnacknowledged(message) && !message.withdrawn,
  );

/** As it was typed. */
export const typedText = ({ content, attachments = [] }: OutboundChatMessage): string =>
  stripAttachmentRefs(content, attachments);
