import { type Href, Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The address "/", with which every start begins. Inside the signed-in group, the router opens the projects
 * tab for "/" instead.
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
