import { Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The screen at the address that the program around the desktop's window opens first. It shows nothing and
 * only redirects.
 */
export function DesktopEntryRoute() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return isAuthenticated ? (
    <RedirectToMain href="/(main)" />
  ) : (
    <Redirect href="/(auth)/login?desktop=1" />
  );
}
