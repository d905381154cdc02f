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
 * Every change of an outgoing message goes through this function. It applies the event to the outbound
 * cache and, while the session is open, to the shown conversation. If the text belongs in the composer
 * again, `giveBack` gets the message before it leaves the cache. A submitted message is on disk only after
 * `flushChatOutboundStorage`.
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
    // The shown copy keeps its time too, and with it its place among the other messages.
    const { ts } = shown ?? effect.message;
    chat.upsertMessage({ ...effect.message, attachments, ts });
  } else if (effect.type === 'hide' && shown) {
    chat.removeMessage(id);
  }
}
