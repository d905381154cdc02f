import { useAuthStore } from '@/service/sign-in/authStore';
import { mobileRootTabHref } from '@/shell/tabs/mobileRootTab';
import { getPreferredMobileRootTab } from '@/shell/tabs/rootTabPreference';

/** Returns the address of the tab on which the app opens for the signed-in account. */
export function usePreferredTabHref() {
  return mobileRootTabHref(getPreferredMobileRootTab(useAuthStore((state) => state.user?.id)));
}
