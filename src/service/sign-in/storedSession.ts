import type { AuthUser } from '@/model/account/authUser';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getProfile, listDevices } from '@/service/sign-in/profile';
import { seedProfileDevices } from '@/storage/documents/profileDevices';

/**
 * Confirms the restored sign-in with the service and brings profile and device list up to date.
 * A refused sign-in ends in the HTTP client; any other failure leaves everything as it was.
 */
export async function validateStoredSession(): Promise<void> {
  if (!useAuthStore.getState().isAuthenticated) return;
  try {
    const [profile, devices] = await Promise.all([getProfile(), listDevices()]);
    if (!isSignedIn(profile)) return;
    seedProfileDevices(profile.id, devices);
    await replaceUser(profile);
  } catch {
    // Offline, or the service is: the stored profile serves on.
  }
}

export async function refreshCurrentUser(): Promise<void> {
  if (!useAuthStore.getState().isAuthenticated) return;
  await replaceUser(await getProfile());
}

/** Stores a newer record of the signed-in user, unless another account has taken over meanwhile. */
export async function replaceUser(user: AuthUser): Promise<void> {
  const { token, refreshToken, login } = useAuthStore.getState();
  if (isSignedIn(user) && token && refreshToken) await login(token, refreshToken, user);
}

function isSignedIn(user: AuthUser): boolean {
  return useAuthStore.getState().user?.id === user.id;
}
