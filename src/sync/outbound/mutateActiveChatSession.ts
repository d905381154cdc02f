import { type ChatStore, useChatStore } from '@/model/stores/chatStore';

/** Changes the open chat, but only if it still shows this session: a result may come late. */
export function mutateActiveChatSession(
  sessionId: string,
  change: (chat: ChatStore) => void,
): boolean {
  const chat = useChatStore.getState();
  if (chat.sessionId !== sessionId) return false;
  change(chat);
  return true;
}
