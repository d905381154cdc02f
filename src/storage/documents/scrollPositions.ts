import { setItem } from '@/platform/keyValue';

/** The first message on the screen. Unlike an offset it means the same in a page drawn afresh. */
export interface ReadingPlace {
  messageId: string;
  /** How far the message begins below the top of the screen; negative when above. */
  top: number;
}

/** Where the user was reading. */
export interface ChatScrollPosition {
  scrollTop: number;
  distanceFromBottom: number;
  place?: ReadingPlace;
  /** Epoch milliseconds. */
  savedAt: number;
}

/** The phone keeps none: a conversation always opens at its end. Earlier versions did keep some. */
export async function clearAllChatScrollPositions(): Promise<void> {
  await setItem('vantorel:chatScrollPositions', '{}').catch(() => {});
}
