import { type Href, Redirect, Stack, useGlobalSearchParams } from 'expo-router';
import { useRef } from 'react';
import { sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';
import { useAuthStore } from '@/service/sign-in/authStore';
import { hrefToReturnTo } from '@/shell/returnPage';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { useStackOptions } from '@/shell/useStackOptions';

/** Shows the sign-in screens. Somebody who is signed in is redirected to the app. */
export function AuthLayout({ defaultRedirect }: { defaultRedirect?: string }) {
  const { isAuthenticated, user } = useAuthStore();
  // `leftBy` is the account that was signed out on the page in `redirect`.
  const { redirect, leftBy } = useGlobalSearchParams<{ redirect?: string; leftBy?: string }>();
  const preferredTab = usePreferredTabHref();
  const stackOptions = useStackOptions();
  const wasSignedOut = useRef(!isAuthenticated).current;
  // Stores the target of the redirect, because the router's parameters change during the redirect.
  const target = useRef<Href | null>(null);

  if (!isAuthenticated) {
    target.current = null;
    return <Stack screenOptions={stackOptions} />;
  }
  // After a sign-in, the app opens on the same tab as at every start.
  const fallback = defaultRedirect ?? (wasSignedOut ? preferredTab : undefined);
  const isOthersPage = !!leftBy && leftBy !== user?.id;
  target.current ??= isOthersPage
    ? sanitizeAuthRedirect(undefined, fallback)
    : hrefToReturnTo(sanitizeAuthRedirect(redirect, fallback));
  return <Redirect href={target.current} />;
}
