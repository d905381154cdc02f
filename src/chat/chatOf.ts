import { lastingModels } from '@/model/screen/lastingModels';
import { type Chat, type ChatPorts, type ChatView, createChat } from './chat';
import type { ChatAddress } from './session/chatSessionContext';

const openChat = lastingModels<Chat, ChatView>();

/**
 * The chat of a session. If it is closed during a dictation, while the phone fetches chosen photos, or during an answer
 * to the agent's question or a change of the model, it runs until that is done.
 */
export const chatOf = (address: ChatAddress, ports: ChatPorts, view: () => ChatView): Chat =>
  openChat(JSON.stringify(address), (latest) => createChat(address, ports, latest), view);
