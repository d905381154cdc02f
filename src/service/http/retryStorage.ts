import { delay } from '@/model/async/delay';

/**
 * Runs a storage operation. If it fails, tries again after each of the given pauses. Phones sometimes
 * refuse a write (a locked keychain, a busy database) and accept it a moment later. If every try fails,
 * throws the last error.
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
