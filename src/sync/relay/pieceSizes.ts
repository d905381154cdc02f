/** How long a piece should be on its way. Everything else on the relay, such as "Stop", waits behind it. */
const PIECE_MS = 5000;

export interface PieceSizes {
  /** How much the next request should carry. */
  next(): number;
  /** `length` is how much the last request has carried, and `requestedAt` when it was sent (by `performance.now`). */
  arrived(length: number, requestedAt: number): void;
  /** The last request got no answer. */
  lost(): void;
}

/**
 * Chooses the sizes of the pieces in which something large crosses the relay. On a slow line, a piece of the `largest`
 * size would miss its time-out, and would be requested again for ever. So the first piece is small, and each next one is
 * as large as the line can carry in a few seconds, judged by the piece before.
 *
 * A size is always the largest one, halved some times.
 */
export function pieceSizes(largest: number, first = largest / 32): PieceSizes {
  const smallest = largest / 256;
  let size = first;
  return {
    next: () => Math.ceil(size),
    arrived(length, requestedAt) {
      // Some browsers measure only whole milliseconds.
      const ms = Math.max(1, performance.now() - requestedAt);
      // The last piece of a file is often short. If it was quick, the next file can still begin with a large one.
      const fitting = Math.max((length * PIECE_MS) / ms, ms < PIECE_MS ? size : 0);
      size = largest;
      while (size > fitting && size > smallest) size /= 2;
    },
    lost() {
      size = smallest;
    },
  };
}
