import { DESKTOP_MESSAGES_A_TURN } from '@/chat/history/historyAmounts';
import type { PersonalSessionMessage } from '@/storage/bodies/personalSessionBodyRows';
import type { PersonalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';

const LARGEST_PAGE = 1000;

/**
 * Reads about as many of the newest messages as `turnLimit` turns have. With `beforeSequence`, reads only
 * older messages than that. The oldest message comes first.
 */
export async function readDesktopChatHistory(
  store: Pick<PersonalSessionBodyStore, 'getMessages'>,
  accountId: string,
  sessionId: string,
  turnLimit: number,
  beforeSequence?: number,
): Promise<PersonalSessionMessage[]> {
  const pages: PersonalSessionMessage[][] = [];
  let remaining = Math.max(1, Math.floor(turnLimit)) * DESKTOP_MESSAGES_A_TURN;
  let before = beforeSequence;
  while (remaining > 0) {
    const limit = Math.min(remaining, LARGEST_PAGE);
    const page = await store.getMessages(accountId, sessionId, { limit, beforeSequence: before });
    pages.unshift(page);
    remaining -= page.length;
    const oldest = page[0]?.localSequence;
    // If a page does not begin earlier than the last one, the loop ends here. Otherwise it would never end.
    const isLast = page.length < limit || oldest === undefined;
    if (isLast || (before !== undefined && oldest >= before)) break;
    before = oldest;
  }
  return pages.flat();
}
