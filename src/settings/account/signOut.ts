import { useAuthStore } from '@/service/sign-in/authStore';
import { endSignIn } from '@/service/sign-in/endSignIn';
import { clearProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { clearAccountLocalData, clearAccountWritings } from '@/sync/lifecycle/localData';

/**
 * Signs an account out. First tells the service, because this request needs the tokens. Then deletes the
 * tokens and the account's data from this device.
 */
export async function signOut(accountId: string): Promise<void> {
  // Drafts and unsent messages are deleted before the first `await`. Otherwise they would stay if the app
  // is closed during the sign-out.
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
