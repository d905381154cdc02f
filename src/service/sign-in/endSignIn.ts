import type { ProfileDevice } from '@/model/account/profileDevice';
import { delay } from '@/model/async/delay';
import { listDevices, revokeDevice } from '@/service/sign-in/profile';

const PATIENCE_MS = 3000;

/**
 * Tells the service that this device is signing out, before its tokens are forgotten here: what a
 * disk or a backup still has of them is refused from then on. Whoever is offline, or waits for too
 * long, signs out all the same. `known`: the account's devices, when they are at hand.
 */
export async function endSignIn(known: readonly ProfileDevice[] = []): Promise<void> {
  let isWanted = true;
  async function end(): Promise<void> {
    const isOwn = ({ current }: ProfileDevice) => current;
    const own = known.find(isOwn) ?? (await listDevices()).find(isOwn);
    if (own && isWanted) await revokeDevice(own.id);
  }
  await Promise.race([end().catch(() => {}), delay(PATIENCE_MS)]);
  isWanted = false;
}
