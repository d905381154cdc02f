import { setItem } from '@/platform/keyValue';

/** Where the user was reading. */
export interface ChatScrollPosition {
  scrollTop: number;
  distanceFromBottom: number;
  /** Epoch milliseconds. */
  savedAt: number;
}

/** The phone keeps none: a conversation always opens at its end. Earlier versions did keep some. */
export async function clearAllChatScrollPositions(): Promise<void> {
  await setItem('vantorel:chatScrollPositions', '{}').catch(() => {});
}
