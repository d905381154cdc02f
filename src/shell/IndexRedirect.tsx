import { Redirect } from 'expo-router';
import { useAuthStore } from '@/service/authStore';
import { getPreferredMobileRootTab, mobileRootTabHref } from '@/shell/rootTabPreference';

export function IndexRedirect() {
  const { isAuthenticated, user } = useAuthStore();
  return (
    <Redirect
      href={
        isAuthenticated ? mobileRootTabHref(getPreferredMobileRootTab(user?.id)) : '/(auth)/login'
      }
    />
  );
}
