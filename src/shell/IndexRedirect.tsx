import { type Href, Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The screen at the address "/", where the app starts. It only redirects. Once a signed-in screen is open,
 * the router opens the projects tab for "/" instead, which has the same address.
 */
export function IndexRedirect({ home }: { home?: Href }) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const preferredTab = usePreferredTabHref();
  return isAuthenticated ? (
    <RedirectToMain href={home ?? preferredTab} />
  ) : (
    <Redirect href="/(auth)/login" />
  );
}
