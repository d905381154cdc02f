import { setItem } from '@/platform/keyValue';

/** Where the user was reading. */
export interface ChatScrollPosition {
  scrollTop: number;
  distanceFromBottom: number;
  /** Epoch milliseconds. */
  savedAt: number;
}

/** The phone keeps no positions: a conversation always opens at its end. */
export async function hydrateChatScrollPositionStorage(): Promise<void> {}
export const getChatScrollPosition = (_sessionId: string): ChatScrollPosition | null => null;
export function saveChatScrollPosition(_sessionId: string, _position: ChatScrollPosition): void {}

/** Earlier versions did keep some. */
export async function clearAllChatScrollPositions(): Promise<void> {
  await setItem('vantorel:chatScrollPositions', '{}').catch(() => {});
}
