import { useAuthStore } from '@/service/authStore';
import { clearProfileDevices } from '@/storage/profileDevices';

/** Signs out for good: unlike a sign-in that has expired, it takes drafts and unsent messages too. */
export async function signOut(): Promise<void> {
  const { user, logout } = useAuthStore.getState();
  await logout();
  await clearProfileDevices(user?.id);
}
