import { useFocusEffect, useNavigation } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useEffect, useRef, useState } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import { useLatest } from '@/ui/useLatest';

type Navigation = () => void;

/**
 * Keeps a page with unsaved changes from being left without a question, whichever way: back, by the
 * rest of the window, or with the window itself. While the page is busy it can't be left at all.
 */
export function useUnsavedGuard({ isBusy, isChanged }: { isBusy: boolean; isChanged: boolean }) {
  const [held, setHeld] = useState<Navigation | null>(null);
  /** The page itself leads away: nobody is asked. */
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
    // A mouse's own Back button moves the window's history, and the router only learns of it.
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
