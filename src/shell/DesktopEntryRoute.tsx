import { Redirect } from 'expo-router';
import { useAuthStore } from '@/service/authStore';

/** Where the desktop host opens the app. It draws nothing, and leads on once it is shown. */
export function DesktopEntryRoute() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return <Redirect href={isAuthenticated ? '/(main)' : '/(auth)/login?desktop=1'} />;
}
