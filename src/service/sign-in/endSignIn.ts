import type { ProfileDevice } from '@/model/account/profileDevice';
import { delay } from '@/model/async/delay';
import { listDevices, revokeDevice } from '@/service/sign-in/profile';

const PATIENCE_MS = 3000;

/**
 * Tells the service that this device signs out, before the tokens are deleted here. The service then
 * refuses these tokens, even if a disk or a backup still has them. Without an answer after a few seconds,
 * the sign-out goes on all the same. `known`: the account's devices, if they are loaded already.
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
