import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { isMachineAway, MachineRefusal } from '@/model/machine/machineAnswer';
import { getAppActivity } from '@/platform/appState';
import { PreviewIncompleteError } from '@/sync/previews/readFileChunks';

const MOST_REPEATS = 5;
const PAUSE = { baseMs: 1000, maxMs: 10_000 };

/**
 * Reads the chunks of one file in order. One whose answer never came is asked for again, so that a
 * lost connection does not cost all that has arrived. Before the first there is nothing to lose.
 */
export function acrossBreaks<Chunk extends { data?: unknown }>(
  ask: (offset: number) => Promise<Chunk>,
): (offset: number) => Promise<Chunk> {
  let last: { offset: number; data: unknown } | undefined;

  /** Another file may lie there by now, so the last chunk that has arrived is compared. */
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
        // In the background there is no connection, however long the person stays away.
        if (getAppActivity() !== 'background') failures += 1;
      }
    }
  };
}
