import { lastingModels } from '@/model/screen/lastingModels';
import { type Chat, type ChatPorts, type ChatView, createChat } from './chat';
import type { ChatAddress } from './session/chatSessionContext';

const openChat = lastingModels<Chat, ChatView>();

/**
 * The chat of a session. If it is closed during a dictation or an answer to the agent's question, it runs until the
 * words are recognised and the machine has the answer.
 */
export const chatOf = (address: ChatAddress, ports: ChatPorts, view: () => ChatView): Chat =>
  openChat(JSON.stringify(address), (latest) => createChat(address, ports, latest), view);
