import { isRefusal } from '@/model/failure/apiErrorStatus';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';

/**
 * Requests a change and returns the answer. If the request fails, the change may have been made nevertheless:
 * the answer may have been lost, or another device may have made the same change. `find` then looks for the
 * result, which is returned as the answer. If the service has forbidden the change, nothing is looked for.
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
 * Like `makeOrFind`, for a change whose result cannot be looked up: `isMade` only tells whether the change
 * was made. Returns undefined if it was made, but the answer was lost.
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
