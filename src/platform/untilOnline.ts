import { delay } from '@/model/async/delay';
import { getNetworkReport } from '@/platform/network';

/** A phone that wakes up in a place without Wi-Fi may need half a minute to find a network. */
const LONGEST_WAIT_MS = 60_000;
const PAUSE_MS = 1000;

/**
 * Waits until the device has a network. Resolves to false if it still has none after a minute. If the device sleeps
 * meanwhile, only the running pause ends, so it still has the rest of the minute after it has woken up.
 */
export async function untilOnline(): Promise<boolean> {
  for (let waited = 0; waited < LONGEST_WAIT_MS; waited += PAUSE_MS) {
    const report = await getNetworkReport().catch(() => null);
    if (report?.isConnected !== false) return true;
    await delay(PAUSE_MS);
  }
  return false;
}
