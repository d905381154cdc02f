import { SESSION_HISTORY_LIMITS } from '@/model/session/sessionSync';
import { type PieceSizes, pieceSizes } from '@/sync/relay/pieceSizes';

/**
 * Chooses how many messages the next page of a conversation may have. A message can be one word or a tool's output of
 * 256 KB, and only the page itself shows which. So the first page has one message. After a page that was too large for
 * the line, pages grow slowly even while they are quick, because the long messages in it are still to come.
 */
export function pageSizes(): PieceSizes {
  const sizes = pieceSizes(SESSION_HISTORY_LIMITS.maxDeltaMutations);
  sizes.lost();
  let arrivedSinceLoss = Number.POSITIVE_INFINITY;
  return {
    next: () => Math.min(sizes.next(), Math.max(1, Math.floor(arrivedSinceLoss / 8))),
    arrived(length, requestedAt) {
      arrivedSinceLoss += length;
      sizes.arrived(length, requestedAt);
    },
    lost() {
      arrivedSinceLoss = 0;
      sizes.lost();
    },
  };
}
