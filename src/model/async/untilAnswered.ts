import { isServiceAway } from '@/model/failure/apiErrorStatus';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { backoff } from './backoff';
import { delay } from './delay';

const PAUSE = { baseMs: 1000, maxMs: 10_000 };

/**
 * Repeats a request that the service does not answer, as long as `isWanted` returns true: without a connection, or while
 * the service restarts. It makes no difference whether the device reports a network: in a train's Wi-Fi, a phone does so
 * even while the train has no connection.
 */
export async function untilAnswered<Answer>(
  request: () => Promise<Answer>,
  isWanted: () => boolean,
): Promise<Answer> {
  for (let failures = 0; ; failures += 1) {
    try {
      return await request();
    } catch (error) {
      if (!isWithoutAnswer(error) && !isServiceAway(error)) throw error;
      await delay(backoff(failures, PAUSE));
      if (!isWanted()) throw error;
    }
  }
}
