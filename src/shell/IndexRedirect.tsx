import { type Href, Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The address "/", with which every start begins. The projects tab has the address "/" too, and inside the
 * signed-in group the router prefers that tab.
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
