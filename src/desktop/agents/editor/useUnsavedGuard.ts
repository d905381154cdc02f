import { useNavigation } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useEffect, useRef, useState } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import { useLatest } from '@/ui/useLatest';

type Navigation = () => void;

/**
 * Asks the person before they leave a page with unsaved changes: by going back, through another part of the
 * window, or by closing the window. A locked page can't be left.
 */
export function useUnsavedGuard({
  isLocked,
  isChanged,
  onLeft,
}: {
  isLocked: boolean;
  isChanged: boolean;
  /** Called after a control outside of the page has opened a page. This may be the same page again. */
  onLeft(): void;
}) {
  const [waiting, setWaiting] = useState<Navigation | null>(null);
  /** Whether the page itself navigates away. Then the person is not asked. */
  const isLeaving = useRef(false);
  const navigation = useNavigation();

  const isGuarded = isLocked || isChanged;
  const latestGuard = useLatest((go: Navigation) => {
    if (isLeaving.current || !isGuarded) go();
    else if (!isLocked) setWaiting(() => go);
  });
  usePreventRemove(isGuarded, ({ data }) => latestGuard()(() => navigation.dispatch(data.action)));
  const latestOnLeft = useLatest(onLeft);
  useEffect(
    () =>
      desktopNavigationGuard.register((go) =>
        latestGuard()(() => {
          go();
          latestOnLeft()();
        }),
      ),
    [latestGuard, latestOnLeft],
  );
  useEffect(() => {
    if (!isGuarded) return;
    const ask = (event: BeforeUnloadEvent) => {
      if (!isLeaving.current) event.preventDefault();
    };
    // The "back" button of a mouse changes the window's history directly. The router notices this too late
    // to ask, so the browser's event is used.
    const onHistoryMove = (event: NavigateEvent) => {
      if (event.navigationType !== 'traverse' || !event.cancelable || isLeaving.current) return;
      event.preventDefault();
      const { key } = event.destination;
      latestGuard()(() => window.navigation.traverseTo(key));
    };
    window.addEventListener('beforeunload', ask);
    window.navigation?.addEventListener('navigate', onHistoryMove);
    return () => {
      window.removeEventListener('beforeunload', ask);
      window.navigation?.removeEventListener('navigate', onHistoryMove);
    };
  }, [isGuarded, latestGuard]);

  const leave = useCallback((go: Navigation) => {
    isLeaving.current = true;
    go();
  }, []);
  return {
    /** The navigation that waits for the person's answer. */
    waiting,
    stay: () => setWaiting(null),
    leave,
  };
}
