import { useRouter } from 'expo-router';
import { useMemo } from 'react';
import { desktopNavigationGuard } from '@/desktop/window/navigation/desktopNavigationGuard';
import { uncoverPage } from './openWorkers';

/**
 * A router for controls outside of the open page. The page can delay such a navigation until the
 * person has decided about unsaved work.
 */
export function useDesktopNavigationRouter(): ReturnType<typeof useRouter> {
  const router = useRouter();
  return useMemo(
    () => ({
      ...router,
      navigate: (...args) =>
        desktopNavigationGuard.request(() => {
          uncoverPage(args[0]);
          router.navigate(...args);
        }),
      replace: (...args) => desktopNavigationGuard.request(() => router.replace(...args)),
      back: () => desktopNavigationGuard.request(() => router.back()),
    }),
    [router],
  );
}
