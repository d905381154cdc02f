import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { wasNotSent } from '@/model/machine/machineAnswer';
import { base64ToBytes } from '@/model/text/base64';
import { getAppActivity } from '@/platform/appState';
import { type FileChunk, PreviewIncompleteError } from '@/sync/previews/readFileChunks';
import { pieceSizes } from '@/sync/relay/pieceSizes';

const MOST_REPEATS = 5;
const PAUSE = { baseMs: 1000, maxMs: 10_000 };

/**
 * Returns a function that reads the chunks of one file in order, each as large as the line can carry in a few seconds.
 * A chunk that gets no answer is requested again, so that the file need not be read from its beginning. Only a machine
 * that is offline from the start is not asked again.
 */
export function repeatLostChunks(
  largest: number,
  ask: (offset: number, length: number) => Promise<FileChunk>,
): (offset: number) => Promise<FileChunk> {
  const sizes = pieceSizes(largest);
  let last: (FileChunk & { offset: number }) | undefined;
  /** Whether a program is still writing to the file, for example to a log. Each chunk may then tell a new size. */
  let isGrowing = false;

  async function read(offset: number, most = largest): Promise<FileChunk> {
    const askedAt = performance.now();
    const chunk = await ask(offset, Math.min(most, sizes.next()));
    sizes.arrived(Number(chunk.length) || 0, askedAt);
    return chunk;
  }

  /** Reads a chunk again, and throws unless the file still has the same bytes there. */
  async function requireSame({ offset, data = '' }: FileChunk & { offset: number }) {
    const known = base64ToBytes(data);
    for (let done = 0; done < known.length; ) {
      const { data: again } = await read(offset + done, known.length - done);
      const bytes = base64ToBytes(again ?? '');
      const isSame = bytes.every((byte, at) => byte === known[done + at]);
      if (!isSame || bytes.length === 0) throw new PreviewIncompleteError();
      done += bytes.length;
    }
  }

  return async (offset) => {
    let wasLost = false;
    for (let failures = 0; ; ) {
      try {
        const chunk = await read(offset);
        if (last) {
          const hasNewSize = chunk.totalSize !== last.totalSize;
          // The new chunk may belong to another file that has replaced the first one.
          if (wasLost || (hasNewSize && !isGrowing)) await requireSame(last);
          isGrowing ||= hasNewSize;
        }
        last = { ...chunk, offset };
        return chunk;
      } catch (error) {
        const hasBegun = wasLost || last;
        const mayPass = isWithoutAnswer(error) || (hasBegun && wasNotSent(error));
        if (!mayPass || failures === MOST_REPEATS) throw error;
        sizes.lost();
        wasLost = true;
        await delay(backoff(failures, PAUSE));
        // Failures in the background don't count, since there is no connection until the app is in front
        // again.
        if (getAppActivity() !== 'background') failures += 1;
      }
    }
  };
}
