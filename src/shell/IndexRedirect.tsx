import { type Href, Redirect } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { RedirectToMain } from '@/ui/frame/RedirectToMain';

/**
 * The screen at the address "/". It only redirects. On a phone, the start of a signed-in person skips it
 * (`startOnLastTab`).
 *
 * The projects tab has the same address. Once a signed-in screen is open, the router opens this tab for "/"
 * instead.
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
