import { isRefusal } from '@/model/failure/apiErrorStatus';
import { deepEqual } from '@/model/value/deepEqual';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';

/**
 * Asks for a change and gives the answer. After a failure `find` looks whether things are as asked all
 * the same: the answer may have been lost, or another device been first. The change then counts as done,
 * and what was found is the answer. What the person has no right to do stays a failure.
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

/** The same where a look tells only whether the change was made. Then there is no answer. */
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
