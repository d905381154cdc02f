import { setItem } from '@/platform/keyValue';

/** The first message on the screen. It can be found again when the page is redrawn with other heights. */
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

/** Removes the positions that earlier versions have stored. A conversation always opens at its end. */
export async function clearAllChatScrollPositions(): Promise<void> {
  await setItem('vantorel:chatScrollPositions', '{}').catch(() => {});
}
