import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { isMachineAway, MachineRefusal } from '@/model/machine/machineAnswer';
import { getAppActivity } from '@/platform/appState';
import { PreviewIncompleteError } from '@/sync/previews/readFileChunks';

const MOST_REPEATS = 5;
const PAUSE = { baseMs: 1000, maxMs: 10_000 };

/**
 * Returns a function like `ask`, for reading the chunks of one file in order. If the connection is lost, the
 * function requests the missing chunk again, so that the file need not be read from its beginning. A failed
 * request for the first chunk is not repeated.
 */
export function repeatLostChunks<Chunk extends { data?: unknown }>(
  ask: (offset: number) => Promise<Chunk>,
): (offset: number) => Promise<Chunk> {
  let last: { offset: number; data: unknown } | undefined;

  /**
   * Reads the last chunk again and compares it, because the file may have been replaced during the outage.
   */
  async function requireSameFile(): Promise<void> {
    if (last && (await ask(last.offset)).data !== last.data) throw new PreviewIncompleteError();
  }

  return async (offset) => {
    let isRepeated = false;
    for (let failures = 0; ; ) {
      try {
        if (isRepeated) await requireSameFile();
        const chunk = await ask(offset);
        last = { offset, data: chunk.data };
        return chunk;
      } catch (error) {
        const isRefusal = error instanceof MachineRefusal && !isMachineAway(error);
        const isFinal = isRefusal || error instanceof PreviewIncompleteError;
        if (!last || isFinal || failures === MOST_REPEATS) throw error;
        await delay(backoff(failures, PAUSE));
        isRepeated = true;
        // Failures in the background don't count, since there is no connection until the app is in front
        // again.
        if (getAppActivity() !== 'background') failures += 1;
      }
    }
  };
}
