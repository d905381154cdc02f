import { isRefusal } from '@/model/failure/apiErrorStatus';
import { deepEqual } from '@/model/value/deepEqual';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';

/**
 * Requests a change and gives the answer. If the request fails, `find` checks whether the change was made
 * all the same: the answer may have been lost, or another device may have been first. What `find` gives
 * is then the answer. A refusal for lack of rights stays a failure.
 */
export async function makeOrFind<Answer>(
  request: () => Promise<Answer>,
  find: () => Promise<Answer | null | undefined>,
): Promise<Answer> {
  const isCurrent = whileSameAccount();
  try {
    return await request();
  } catch (error) {
    const isForbidden = isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'AUTH_REQUIRED');
    const found = isForbidden || !isCurrent() ? null : await find().catch(() => null);
    if (found) return found;
    throw error;
  }
}

/**
 * The same, for a check that can only tell whether the change was made. Gives undefined when the answer
 * was lost.
 */
export async function makeChange<Answer>(
  request: () => Promise<Answer>,
  isMade: () => Promise<boolean>,
): Promise<Answer | undefined> {
  const { answer } = await makeOrFind<{ answer?: Answer }>(
    async () => ({ answer: await request() }),
    async () => ((await isMade()) ? {} : null),
  );
  return answer;
}

/** Whether the record has every value that the change would give it. */
export function hasValues(record: object, change: object): boolean {
  const held = record as Record<string, unknown>;
  return Object.entries(change).every(([name, value]) => deepEqual(held[name], value));
}
