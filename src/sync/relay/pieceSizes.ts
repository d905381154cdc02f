/** How long a piece should be on its way. Everything else on the relay, such as "Stop", waits behind it. */
const PIECE_MS = 5000;
/**
 * If the times of two pieces of different sizes differ by less than this, both pieces were mostly waiting. The answers of a
 * busy computer always vary a little.
 */
const ABOUT_AS_LONG_MS = 1500;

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
 * A piece may also be late because the computer is busy, or because other files are sent first. Then a smaller piece takes
 * as long as a larger one. So if two pieces of different sizes take about the same time, the next one is twice as large.
 *
 * A size is always the largest one, halved some times.
 */
export function pieceSizes(largest: number, first = largest / 32): PieceSizes {
  const smallest = largest / 256;
  let size = first;
  /** How long the last piece of another size took. The first piece is compared with a usual answer of a busy computer. */
  let otherMs = 4000;
  return {
    next: () => Math.ceil(size),
    arrived(length, requestedAt) {
      // Some browsers measure only whole milliseconds.
      const ms = Math.max(1, performance.now() - requestedAt);
      const fitting = Math.max(
        // Fits even if the piece has spent all its time on the line.
        (length * PIECE_MS) / ms,
        Math.abs(ms - otherMs) < ABOUT_AS_LONG_MS ? 2 * length : 0,
        // The last piece of a file is often short. If it was quick, the next file can still begin with a large one.
        ms < PIECE_MS ? size : 0,
      );
      let next = largest;
      while (next > fitting && next > smallest) next /= 2;
      if (next !== size) otherMs = ms;
      size = next;
    },
    lost() {
      size = smallest;
    },
  };
}
