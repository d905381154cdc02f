import { useFocusEffect, useNavigation, useRouter } from 'expo-router';
import { useCallback, useRef } from 'react';
import type { View } from 'react-native';
import { focusForScreenReader } from '@/platform/screenReader';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  type MobileRootTab,
  mobileRootTabHref,
  resolveMobileRootTabNavigation,
} from '@/shell/tabs/mobileRootTab';
import { rememberMobileRootTab } from '@/shell/tabs/rootTabPreference';

/**
 * The tab that was just pressed. Each root screen has its own tab bar, so a screen reader's focus has to move
 * to the bar of the screen that opens.
 */
let tabToFocus: MobileRootTab | null = null;

/** The behaviour of a tab bar. `active` is the tab of the screen that shows this bar. */
export function useRootTabs(active: MobileRootTab) {
  const accountId = useAuthStore((state) => state.user?.id);
  const navigation = useNavigation();
  const router = useRouter();
  const activeTabRef = useRef<View>(null);

  // Runs each time the screen becomes visible, because the back button uncovers screens that have stayed
  // mounted.
  useFocusEffect(
    useCallback(() => {
      rememberMobileRootTab(accountId, active);
      if (tabToFocus === active) focusForScreenReader(activeTabRef.current);
      tabToFocus = null;
    }, [accountId, active]),
  );

  const press = useCallback(
    (tab: MobileRootTab) => {
      // A second tap may reach a bar whose screen is already closing.
      if (!navigation.isFocused()) return;
      rememberMobileRootTab(accountId, tab);
      const step = resolveMobileRootTabNavigation(active, tab, navigation.getState());
      if (step.type === 'none') return;
      tabToFocus = tab;
      if (step.type === 'dismiss') router.dismiss(step.count);
      else router[step.type](mobileRootTabHref(tab));
    },
    [accountId, active, navigation, router],
  );

  return { press, activeTabRef };
}
