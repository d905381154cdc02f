import { useAuthStore } from '@/service/authStore';
import { clearProfileDevices } from '@/storage/profileDevices';
import { clearAccountLocalData } from '@/sync/lifecycle/localData';

/** Signs out for good: unlike a sign-in that has expired, it takes drafts and unsent messages too. */
export async function signOut(): Promise<void> {
  const { user, logout } = useAuthStore.getState();
  await logout();
  await clearAccountLocalData(user?.id).catch(() => {});
  await clearProfileDevices(user?.id);
}
