import type { Session } from '@/model/session/session';
import { useChatStore } from '@/model/stores/chatStore';
import { useSessionActivityNow } from './useSessionActivityNow';

/**
 * From this `getSessionListSummary` tells whether the session's agent is at work: its machine
 * reports it, or the open chat shows it.
 */
export function useSessionAtWork(session: Session) {
  const now = useSessionActivityNow([session]);
  const isTyping = useChatStore((chat) => chat.sessionId === session.id && chat.isTyping);
  return { now, isTyping };
}
