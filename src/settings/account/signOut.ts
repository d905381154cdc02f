import { useAuthStore } from '@/service/sign-in/authStore';
import { endSignIn } from '@/service/sign-in/endSignIn';
import { clearProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { clearAccountLocalData, clearAccountWritings } from '@/sync/lifecycle/localData';

/** The service is told first, as long as this device still has the tokens for it. */
export async function signOut(accountId: string): Promise<void> {
  // Before the first `await`: if the app is closed during the sign-out, the writings are gone already.
  clearAccountWritings(accountId);
  const { userId, devices } = useProfileDevicesStore.getState();
  if (useAuthStore.getState().user?.id === accountId) {
    await endSignIn(userId === accountId ? devices : []);
  }
  await leaveAccount(accountId);
}

/**
 * Takes an account off this device for good: unlike a sign-in that has expired, with its drafts and
 * unsent messages. It may be out already, and somebody else be in, who then stays.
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
