import { useAuthStore } from '@/service/sign-in/authStore';
import { endSignIn } from '@/service/sign-in/endSignIn';
import { clearProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { clearAccountLocalData, clearAccountWritings } from '@/sync/lifecycle/localData';

/** Tells the service first, while this device still has the tokens for it. */
export async function signOut(accountId: string): Promise<void> {
  // Drafts and unsent messages are deleted before the first `await`. Otherwise they would stay if the app
  // is closed during the sign-out.
  clearAccountWritings(accountId);
  const { userId, devices } = useProfileDevicesStore.getState();
  if (useAuthStore.getState().user?.id === accountId) {
    await endSignIn(userId === accountId ? devices : []);
  }
  await leaveAccount(accountId);
}

/**
 * Removes an account from this device, with its drafts and unsent messages, which stay when a sign-in has
 * only expired. If somebody else has signed in meanwhile, that person stays signed in.
 */
export async function leaveAccount(accountId: string): Promise<void> {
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
