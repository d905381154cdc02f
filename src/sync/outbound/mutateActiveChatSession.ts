import { type ChatStore, useChatStore } from '@/model/stores/chatStore';

/** Changes the open chat if it still shows this session. Returns false if another session is open. */
export function mutateActiveChatSession(
  sessionId: string,
  change: (chat: ChatStore) => void,
): boolean {
  const chat = useChatStore.getState();
  if (chat.sessionId !== sessionId) return false;
  change(chat);
  return true;
}
