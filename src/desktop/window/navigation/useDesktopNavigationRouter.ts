import { useRouter } from 'expo-router';
import { useMemo } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';

/** The router of all that leads away from an open screen, which may have unsaved work to hold it. */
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
