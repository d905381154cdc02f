import { lastingModels } from '@/model/screen/lastingModels';
import { type Chat, type ChatPorts, type ChatView, createChat } from './chat';
import type { ChatAddress } from './session/chatSessionContext';

const openChat = lastingModels<Chat, ChatView>();

/** The chat of a session. A chat that is closed during a dictation goes on until the words have come. */
export const chatOf = (address: ChatAddress, ports: ChatPorts, view: () => ChatView): Chat =>
  openChat(JSON.stringify(address), (latest) => createChat(address, ports, latest), view);
