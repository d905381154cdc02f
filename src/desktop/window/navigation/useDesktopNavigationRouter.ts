import { useRouter } from 'expo-router';
import { useMemo } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';

/**
 * A router for everything that leads away from the open screen. That screen can hold back a
 * navigation until the person has decided about unsaved work.
 */
export function useDesktopNavigationRouter(): ReturnType<typeof useRouter> {
  const router = useRouter();
  return useMemo(
    () => ({
      ...router,
      navigate: (...args) => desktopNavigationGuard.request(() => router.navigate(...args)),
      replace: (...args) => desktopNavigationGuard.request(() => router.replace(...args)),
      back: () => desktopNavigationGuard.request(() => router.back()),
    }),
    [router],
  );
}
