import { type Href, Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The place that every start begins with. The projects tab has the address "/" too, and from
 * inside the signed-in group the router prefers that one.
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
