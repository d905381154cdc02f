import { type ChatStore, useChatStore } from '@/model/stores/chatStore';

/** How a late result changes the open chat: only if that is still the session it belongs to. */
export function mutateActiveChatSession(
  sessionId: string,
  change: (chat: ChatStore) => void,
): boolean {
  const chat = useChatStore.getState();
  if (chat.sessionId !== sessionId) return false;
  change(chat);
  return true;
}
