import { currentOnly } from '@/model/async/currentOnly';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface Reading<Answer> {
  /** Whether anybody still wants to know. */
  isCurrent(): boolean;
  read(): Promise<Answer>;
  show(answer: Answer): void;
  fail(error: unknown): void;
}

/**
 * Reads what the host holds, as often as it is told that this has changed: one reading at a time, and
 * one more for all that came during it. Only the newest reading is shown.
 */
export function rereadLoop<Answer>({ isCurrent, read, show, fail }: Reading<Answer>) {
  const requests = currentOnly();
  let isNewest = () => false;
  const loop = replicaLoop({
    async pass() {
      const isRequested = isNewest;
      const isWanted = () => isRequested() && !loop.stopped && isCurrent();
      try {
        if (!isWanted()) return;
        const answer = await read();
        if (isWanted()) show(answer);
      } catch (error) {
        if (isWanted()) fail(error);
      }
    },
    onFailure() {},
  });

  return {
    /** Settles with the reading that serves it. Never fails. */
    request(): Promise<void> {
      isNewest = requests.begin();
      return loop.request();
    },
    stop: loop.stop,
  };
}
