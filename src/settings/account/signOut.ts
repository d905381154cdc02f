import { delay } from '@/model/async/delay';
import { useAuthStore } from '@/service/sign-in/authStore';
import { endSignIn } from '@/service/sign-in/endSignIn';
import { clearProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { clearAccountLocalData, clearAccountWritings } from '@/sync/lifecycle/localData';

/** How long a sign-out waits until the service has the pins and read marks that were set offline. */
const MARKS_MS = 2000;

/**
 * Signs an account out. First sends what the service still has to know, because these requests need the tokens.
 * Then deletes the tokens and the account's data from this device.
 */
export async function signOut(accountId: string): Promise<void> {
  await Promise.race([getSyncEngine()?.flushPendingWork(), delay(MARKS_MS)]);
  // Drafts and unsent messages are deleted before the sign-in ends. Otherwise they would stay on the device if the app is
  // closed in between.
  clearAccountWritings(accountId);
  const { userId, devices } = useProfileDevicesStore.getState();
  if (useAuthStore.getState().user?.id === accountId) {
    await endSignIn(userId === accountId ? devices : []);
  }
  await removeAccountFromDevice(accountId);
}

/**
 * Removes an account from this device, with its drafts and unsent messages. If somebody else has signed in
 * meanwhile, that person stays signed in. Not for a sign-in that has only expired, because drafts and unsent
 * messages must survive that.
 */
export async function removeAccountFromDevice(accountId: string): Promise<void> {
  const { user, logout } = useAuthStore.getState();
  if (user && user.id !== accountId) {
    clearAccountWritings(accountId);
  } else {
    await logout();
    await clearAccountLocalData(accountId).catch(() => {});
    await accountRuntime.forgetAccount(accountId).catch(() => {});
  }
  await clearProfileDevices(accountId);
}
