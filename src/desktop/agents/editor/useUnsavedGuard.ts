import { useFocusEffect, useNavigation } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useEffect, useRef, useState } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import { useLatest } from '@/ui/useLatest';

type Navigation = () => void;

/**
 * Asks before a page with unsaved changes is left: by going back, through the rest of the window, or by
 * closing the window. While the page is busy it can't be left at all.
 */
export function useUnsavedGuard({ isBusy, isChanged }: { isBusy: boolean; isChanged: boolean }) {
  const [held, setHeld] = useState<Navigation | null>(null);
  /** The page itself navigates away, so there is no question. */
  const isLeaving = useRef(false);
  const navigation = useNavigation();

  const latestGuard = useLatest((go: Navigation) => {
    if (isLeaving.current || (!isBusy && !isChanged)) go();
    else if (!isBusy) setHeld(() => go);
  });
  usePreventRemove(isBusy || isChanged, ({ data }) =>
    latestGuard()(() => navigation.dispatch(data.action)),
  );
  useFocusEffect(
    useCallback(() => {
      isLeaving.current = false;
      return desktopNavigationGuard.register((go) => latestGuard()(go));
    }, [latestGuard]),
  );
  useEffect(() => {
    if (!isChanged) return;
    const ask = (event: BeforeUnloadEvent) => {
      if (!isLeaving.current) event.preventDefault();
    };
    // The Back button of a mouse moves the window's history directly. The router learns of that too late to
    // ask.
    const hold = (event: NavigateEvent) => {
      if (event.navigationType !== 'traverse' || !event.cancelable || isLeaving.current) return;
      event.preventDefault();
      const { key } = event.destination;
      latestGuard()(() => window.navigation.traverseTo(key));
    };
    window.addEventListener('beforeunload', ask);
    window.navigation?.addEventListener('navigate', hold);
    return () => {
      window.removeEventListener('beforeunload', ask);
      window.navigation?.removeEventListener('navigate', hold);
    };
  }, [isChanged, latestGuard]);

  const leave = useCallback((go: Navigation) => {
    isLeaving.current = true;
    go();
  }, []);
  return {
    /** The navigation that waits for the person's answer. */
    held,
    stay: () => setHeld(null),
    leave,
  };
}
