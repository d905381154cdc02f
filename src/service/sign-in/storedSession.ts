import type { AuthUser } from '@/model/account/authUser';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getProfile, listDevices } from '@/service/sign-in/profile';
import { seedProfileDevices } from '@/storage/documents/profileDevices';

/**
 * Checks the restored sign-in with the service, and updates the profile and the list of devices. If the
 * service refuses the sign-in, the HTTP client signs the person out. Other failures change nothing.
 */
export async function validateStoredSession(): Promise<void> {
  if (!useAuthStore.getState().isAuthenticated) return;
  try {
    const [profile, devices] = await Promise.all([getProfile(), listDevices()]);
    if (!isSignedIn(profile)) return;
    seedProfileDevices(profile.id, devices);
    await replaceUser(profile);
  } catch {
    // The service cannot be reached, so the stored profile stays in use.
  }
}

export async function refreshCurrentUser(): Promise<void> {
  if (!useAuthStore.getState().isAuthenticated) return;
  await replaceUser(await getProfile());
}

/** Stores a newer record of the signed-in user. Ignored if another account has signed in meanwhile. */
export async function replaceUser(user: AuthUser): Promise<void> {
  const { token, refreshToken, login } = useAuthStore.getState();
  if (isSignedIn(user) && token && refreshToken) await login(token, refreshToken, user);
}

function isSignedIn(user: AuthUser): boolean {
  return useAuthStore.getState().user?.id === user.id;
}
