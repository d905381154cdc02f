import { delay } from '@/model/async/delay';
import { getNetworkReport, subscribeNetwork } from '@/platform/network';

/** A phone that wakes up in a place without Wi-Fi may need half a minute to find a network. */
const LONGEST_WAIT_MS = 60_000;

/** Waits until the device has a network. Resolves to false if it still has none after a minute. */
export async function untilOnline(): Promise<boolean> {
  const report = await getNetworkReport().catch(() => null);
  if (report?.isConnected !== false) return true;
  let endWatch = () => {};
  const isBack = new Promise<true>((resolve) => {
    endWatch = subscribeNetwork(({ isConnected }) => isConnected && resolve(true));
  });
  const isOnline = await Promise.race([isBack, delay(LONGEST_WAIT_MS).then(() => false)]);
  endWatch();
  return isOnline;
}
