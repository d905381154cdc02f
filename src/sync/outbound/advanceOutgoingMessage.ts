import type { ChatStore } from '@/model/stores/chatStore';
import {
  getChatOutboundMessages,
  removeChatOutboundMessage,
  saveChatOutboundMessage,
} from '@/storage/documents/chatOutbound';
import { mutateActiveChatSession } from './mutateActiveChatSession';
import {
  type OutgoingMessage,
  type OutgoingMessageEffect,
  type OutgoingMessageEvent,
  stepOutgoingMessage,
} from './outgoingMessage';

export interface OutgoingMessageAddress {
  accountId: string;
  sessionId: string;
  id: string;
}

/**
 * The one way to move an outgoing message: applies the event to the outbound cache and, while its
 * session is open, to the conversation. The composer is the caller's: `giveBack` gets the message
 * whose text belongs in it again, before the cache lets go of it. A submitted message is safe only
 * after `flushChatOutboundStorage`.
 */
export function advanceOutgoingMessage(
  { accountId, sessionId, id }: OutgoingMessageAddress,
  event: OutgoingMessageEvent,
  giveBack?: (message: OutgoingMessage) => void,
): void {
  const held = getChatOutboundMessages(accountId, sessionId).find((entry) => entry.id === id);
  const { message, effects } = stepOutgoingMessage(held ?? null, event, Date.now());

  for (const effect of effects) if (effect.type === 'restoreComposer') giveBack?.(effect.message);
  if (!message) removeChatOutboundMessage(accountId, sessionId, id);
  else if (message !== held) saveChatOutboundMessage(accountId, sessionId, message, message);
  for (const effect of effects)
    mutateActiveChatSession(sessionId, (chat) => draw(chat, id, effect));
}

function draw(chat: ChatStore, id: string, effect: OutgoingMessageEffect): void {
  const shown = chat.messages.find((message) => message.id === id);
  if (effect.type === 'show') {
    // The cache keeps no previews of attachments; the copy on screen has them.
    const { attachments } = shown?.content === effect.message.content ? shown : effect.message;
    // Its place among the others too is known only there.
    const { ts } = shown ?? effect.message;
    chat.upsertMessage({ ...effect.message, attachments, ts });
  } else if (effect.type === 'hide' && shown) {
    chat.removeMessage(id);
  }
}
