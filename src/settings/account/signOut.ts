import { useAuthStore } from '@/service/sign-in/authStore';
import { clearProfileDevices } from '@/storage/documents/profileDevices';
import { clearAccountLocalData, clearAccountWritings } from '@/sync/lifecycle/localData';

/**
 * Signs an account out for good: unlike a sign-in that has expired, it takes drafts and unsent
 * messages too. The account may be out already, and somebody else be in, who then stays.
 */
export async function signOut(accountId: string): Promise<void> {
  const { user, logout } = useAuthStore.getState();
  if (user && user.id !== accountId) {
    clearAccountWritings(accountId);
  } else {
    await logout();
    await clearAccountLocalData(accountId).catch(() => {});
  }
  await clearProfileDevices(accountId);
}
