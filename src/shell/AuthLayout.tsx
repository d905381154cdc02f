import { type Href, Redirect, Stack, useGlobalSearchParams } from 'expo-router';
import { useRef } from 'react';
import { sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';
import { useAuthStore } from '@/service/sign-in/authStore';
import { wholePage } from '@/shell/leftPage';
import { usePreferredTabHref } from '@/shell/tabs/usePreferredTabHref';
import { useStackOptions } from '@/shell/useStackOptions';

/** Shows sign-in, and leads on whoever is signed in. */
export function AuthLayout({ defaultRedirect }: { defaultRedirect?: string }) {
  const { isAuthenticated, user } = useAuthStore();
  const { redirect, leftBy } = useGlobalSearchParams<{ redirect?: string; leftBy?: string }>();
  const preferredTab = usePreferredTabHref();
  const stackOptions = useStackOptions();
  const cameSignedOut = useRef(!isAuthenticated).current;
  // The router's parameters change while it leads on; the way on must not change with them.
  const wayOn = useRef<Href | null>(null);

  if (!isAuthenticated) {
    wayOn.current = null;
    return <Stack screenOptions={stackOptions} />;
  }
  // Somebody who has just signed in starts where every start does.
  const fallback = defaultRedirect ?? (cameSignedOut ? preferredTab : undefined);
  const isOthersPage = !!leftBy && leftBy !== user?.id;
  wayOn.current ??= isOthersPage
    ? sanitizeAuthRedirect(undefined, fallback)
    : wholePage(sanitizeAuthRedirect(redirect, fallback));
  return <Redirect href={wayOn.current} />;
}
