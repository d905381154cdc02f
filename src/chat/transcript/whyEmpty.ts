import type { ChatHistory } from '@/chat/history/chatHistory';
import type { ChatFacts } from '@/chat/session/chatSession';

type Stored = Pick<ReturnType<ChatHistory['getState']>, 'isStored' | 'isRefused' | 'isCatchingUp'>;

/**
 * Why a conversation shows no messages: they are still loading ("coming"), the machine is out of reach
 * ("away"), this person may not read them, or there are none yet ("new"). Undefined if no reason is
 * shown.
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
