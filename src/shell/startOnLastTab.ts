import type { useNavigationContainerRef } from 'expo-router';
import { useAuthStore } from '@/service/sign-in/authStore';
import { rootTabs } from '@/shell/tabs/mobileRootTab';
import { getPreferredMobileRootTab } from '@/shell/tabs/rootTabPreference';

/**
 * Called before the first screen is drawn. If the app starts at "/" and somebody is signed in, it opens the last
 * tab at once. Otherwise the router would first draw `IndexRedirect`, which leads to the same tab.
 */
export function startOnLastTab(navigation: ReturnType<typeof useNavigationContainerRef>): void {
  const { isAuthenticated, user } = useAuthStore.getState();
  const [frame] = navigation.getRootState().routes;
  const first = navigation.getState().routes[0]?.state?.routes[0];
  if (!frame || !isAuthenticated || first?.name !== 'index') return;
  const tab = { name: rootTabs[getPreferredMobileRootTab(user?.id)].route };
  const state = { routes: [{ name: '(main)', state: { routes: [tab] } }] };
  // `frame` is the route of `RootLayout`, which has to stay mounted.
  navigation.resetRoot({ routes: [{ ...frame, state }] });
}
