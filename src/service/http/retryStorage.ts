import { delay } from '@/model/async/delay';

/**
 * Tries a storage operation, and after each of the given pauses once more if it has failed. Phones refuse
 * a write now and then (a locked keychain, a busy database) and accept it a moment later. Fails with the
 * last failure.
 */
export async function retryStorage<T>(
  operation: () => Promise<T>,
  pausesMs: readonly number[],
): Promise<T> {
  for (const pause of pausesMs) {
    try {
      return await operation();
    } catch {
      await delay(pause);
    }
  }
  return operation();
}
