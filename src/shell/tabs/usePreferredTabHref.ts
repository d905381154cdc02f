import { useAuthStore } from '@/service/sign-in/authStore';
import { mobileRootTabHref } from '@/shell/tabs/mobileRootTab';
import { getPreferredMobileRootTab } from '@/shell/tabs/rootTabPreference';

export function usePreferredTabHref() {
  return mobileRootTabHref(getPreferredMobileRootTab(useAuthStore((state) => state.user?.id)));
}
