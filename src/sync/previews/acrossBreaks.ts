import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { isMachineAway, MachineRefusal } from '@/model/machine/machineAnswer';
import { getAppActivity } from '@/platform/appState';
import { PreviewIncompleteError } from '@/sync/previews/readFileChunks';

const MOST_REPEATS = 5;
const PAUSE = { baseMs: 1000, maxMs: 10_000 };

/**
 * Reads the chunks of one file in order. If the connection is lost, the missing chunk is asked for again,
 * so that the chunks before it need not be read anew. The first chunk is not repeated, since nothing was
 * read before it.
 */
export function acrossBreaks<Chunk extends { data?: unknown }>(
  ask: (offset: number) => Promise<Chunk>,
): (offset: number) => Promise<Chunk> {
  let last: { offset: number; data: unknown } | undefined;

  /** The file may have been replaced meanwhile, so the last chunk is read again and compared. */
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
        // Failures in the background don't count: there is no connection, however long that lasts.
        if (getAppActivity() !== 'background') failures += 1;
      }
    }
  };
}
