import { delay } from '@/model/async/delay';

/**
 * Runs a storage operation again after each of the given pauses. Phones refuse a write now and then
 * (a locked keychain, a busy database) and take it a moment later. The last failure is raised.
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
