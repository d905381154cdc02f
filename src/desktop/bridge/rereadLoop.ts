import { currentOnly } from '@/model/async/currentOnly';
import { replicaLoop } from '@/sync/replica/replicaLoop';

interface Reading<Answer> {
  /** Whether the answer is still wanted. */
  isCurrent(): boolean;
  read(): Promise<Answer>;
  show(answer: Answer): void;
  fail(error: unknown): void;
}

/**
 * Reads the host's data again at each request. Only one read runs at a time; all requests that
 * arrive during a read share the next one. Only the newest answer is shown.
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
    /** Settles when the read for this request has ended. Never fails. */
    request(): Promise<void> {
      isNewest = requests.begin();
      return loop.request();
    },
    stop: loop.stop,
  };
}
