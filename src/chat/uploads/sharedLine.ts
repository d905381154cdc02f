/**
 * Attachments that are uploaded at the same time share one line to the relay. `pieceSizes` chooses the chunks of each file
 * as if no other file were uploaded, so the chunks of all files together are limited here. Otherwise everything else on
 * the relay, such as "Stop", would wait too long behind them.
 *
 * `pieceSizes` does not notice by itself that the chunks are too large. On a slow line, the chunks of one file can grow
 * without taking longer, because the chunks of the other files shrink meanwhile.
 */

/**
 * The chunks that are on their way should all arrive within this time. If it were shorter, uploads to a busy computer
 * would take much longer.
 */
const TOGETHER_MS = 11_000;
/** On a good line too, an answer may take this long. */
const QUICK_MS = 1000;
/**
 * What a line of 20 KB/s carries of a file, which is sent as base64. If even less arrives, the computer is probably busy,
 * and smaller chunks would not arrive sooner.
 */
const SLOWEST_BYTES_PER_MS = 15;
/** Beside other files, a chunk may always be this large. */
const SMALL_CHUNK_BYTES = 12 * 1024;

/** The bytes of all files that were sent and have no answer yet. */
let underWay = 0;
/** How fast the line carries all files together, judged by the last chunk that was answered. */
let bytesPerMs = SLOWEST_BYTES_PER_MS;

/** How large the next chunk may be. A file that is uploaded alone has the line to itself. */
export function freeBytesOnLine(): number {
  if (underWay === 0) return Number.POSITIVE_INFINITY;
  return Math.max(SMALL_CHUNK_BYTES, Math.floor(TOGETHER_MS * bytesPerMs) - underWay);
}

/** Sends a chunk of this length with `send`, and returns the answer. */
export async function sendOnLine<Answer>(
  length: number,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const sentAt = performance.now();
  underWay += length;
  const together = underWay;
  try {
    const answer = await send();
    const ms = performance.now() - sentAt;
    bytesPerMs = Math.max(
      SLOWEST_BYTES_PER_MS,
      together / ms,
      // The last chunk of a file is often tiny. A quick answer to it does not mean that the line has become slower.
      ms < QUICK_MS ? bytesPerMs : 0,
    );
    return answer;
  } finally {
    underWay -= length;
  }
}
