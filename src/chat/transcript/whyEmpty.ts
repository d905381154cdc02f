import type { ChatHistory } from '@/chat/history/chatHistory';
import type { ChatFacts } from '@/chat/session/chatSession';

type Stored = Pick<ReturnType<ChatHistory['getState']>, 'isStored' | 'isRefused' | 'isCatchingUp'>;

/**
 * Why a conversation without messages is empty: they are to come, its machine is away, this person may
 * not read them, or there are none yet. Undefined if no reason is to be shown.
 */
export function whyEmpty(
  { session, sessionState, canManage, obstacle, machineUnlisted }: ChatFacts,
  { isStored, isRefused, isCatchingUp }: Stored,
  accountId: string,
): 'coming' | 'away' | 'forbidden' | 'new' | undefined {
  if (!session) return sessionState === 'loading' ? 'coming' : undefined;
  if (!session.visibleMessageCount && !session.lastUserMessageAt)
    return canManage ? 'new' : undefined;
  if (isStored && !isCatchingUp) return undefined;
  if (session.userId !== accountId && (machineUnlisted || isRefused)) return 'forbidden';
  return obstacle ? 'away' : 'coming';
}
