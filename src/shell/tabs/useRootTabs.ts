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

/** Each screen has a bar of its own, so keyboard and screen reader are handed from one to the next. */
let awaitsFocus: MobileRootTab | null = null;

/** What the bar of the screen that belongs to `active` does. */
export function useRootTabs(active: MobileRootTab) {
  const accountId = useAuthStore((state) => state.user?.id);
  const navigation = useNavigation();
  const router = useRouter();
  const activeTabRef = useRef<View>(null);

  // Mounting tells too little: a screen lies beneath others until the back button uncovers it.
  useFocusEffect(
    useCallback(() => {
      rememberMobileRootTab(accountId, active);
      if (awaitsFocus === active) focusForScreenReader(activeTabRef.current);
      awaitsFocus = null;
    }, [accountId, active]),
  );

  function press(tab: MobileRootTab): void {
    // A second tap may reach a bar whose screen is already leaving.
    if (!navigation.isFocused()) return;
    rememberMobileRootTab(accountId, tab);
    const step = resolveMobileRootTabNavigation(active, tab, navigation.getState());
    if (step.type === 'none') return;
    awaitsFocus = tab;
    if (step.type === 'dismiss') router.dismiss(step.count);
    else router[step.type](mobileRootTabHref(tab));
  }

  return { press, activeTabRef };
}
