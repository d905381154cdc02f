import { Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/** Where the desktop host opens the app. It draws nothing, and leads on once it is shown. */
export function DesktopEntryRoute() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return isAuthenticated ? (
    <RedirectToMain href="/(main)" />
  ) : (
    <Redirect href="/(auth)/login?desktop=1" />
  );
}
