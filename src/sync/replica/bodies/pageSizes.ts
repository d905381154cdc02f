import { SESSION_HISTORY_LIMITS } from '@/model/session/sessionSync';
import { pieceSizes } from '@/sync/relay/pieceSizes';
import type { HistorySyncPage } from './historySyncPage';

/**
 * Even a line of 20 KB/s carries this page within this time. If the page took longer, it has probably waited for a busy
 * computer or behind an upload, and a smaller page would not have arrived sooner.
 */
function longestTransferMs({ mutations }: HistorySyncPage): number {
  const lengths = mutations.map(({ message }) => message?.payload?.length ?? 0);
  return 500 + lengths.reduce((sum, length) => sum + length, 0) / 20;
}

/**
 * Chooses how many messages the next page of a conversation may have. A message can be one word or a tool's output of
 * 256 KB, and only the page itself shows which.
 */
export function pageSizes() {
  const largest = SESSION_HISTORY_LIMITS.maxDeltaMutations;
  /**
   * Shared by all conversations, because they share the phone's line. Usually, all that is new in a conversation when the
   * app starts fits into the first page.
   */
  const sizes = pieceSizes(largest, largest / 16);
  /**
   * For each conversation of which a page was lost: how many messages have arrived since. Its pages grow slowly even
   * while they are quick, because the long messages that were too much for the line are still to come.
   */
  const sinceLoss = new Map<string, number>();
  return {
    next(sessionId: string): number {
      const arrived = sinceLoss.get(sessionId) ?? Number.POSITIVE_INFINITY;
      return Math.min(sizes.next(), 1 + Math.floor(arrived / 3));
    },
    arrived(page: HistorySyncPage, requestedAt: number): void {
      const { sessionId, mutations, hasMore } = page;
      const startedAt = Math.max(requestedAt, performance.now() - longestTransferMs(page));
      sizes.arrived(mutations.length, startedAt);
      const arrived = sinceLoss.get(sessionId);
      if (!hasMore) sinceLoss.delete(sessionId);
      else if (arrived !== undefined) sinceLoss.set(sessionId, arrived + mutations.length);
    },
    /** The machine did not answer in time. */
    lost(sessionId: string): void {
      sizes.lost();
      sinceLoss.set(sessionId, 0);
    },
    /** The connection ended first. The line may be so thin that the app is always closed before a page has arrived. */
    cutOff: (requestedAt: number): void => sizes.arrived(0, requestedAt),
  };
}
