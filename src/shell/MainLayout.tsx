import { Redirect, Stack, usePathname, useSegments } from 'expo-router';
import { useEffect } from 'react';
import { useAuthStore } from '@/service/authStore';
import { ensureDetected } from '@/service/serverAddress';
import { getNativeStatusBarOptions } from '@/ui/statusBar';
import { useTheme } from '@/ui/theme';

const rootTab = { animation: 'none', gestureEnabled: false } as const;

/** The frame of everything that a signed-in person sees. */
export function MainLayout() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const { colors, isDark } = useTheme();
  const [group] = useSegments();
  const pathname = usePathname();

  useEffect(() => {
    if (isAuthenticated) ensureDetected().catch(() => {});
  }, [isAuthenticated]);

  // The router's path leaves the group out, but only a path with its group leads back.
  if (!isAuthenticated)
    return (
      <Redirect
        href={{
          pathname: '/(auth)/login',
          params: { redirect: `/${group ?? '(main)'}${pathname}` },
        }}
      />
    );

  return (
    <Stack
      screenOptions={{
        ...getNativeStatusBarOptions(isDark),
        headerShown: false,
        animation: 'slide_from_right',
        contentStyle: { backgroundColor: colors.bg },
      }}
    >
      <Stack.Screen name="index" options={rootTab} />
      <Stack.Screen name="spaces/index" options={rootTab} />
      <Stack.Screen name="agents/index" options={rootTab} />
      <Stack.Screen name="profile" options={rootTab} />
    </Stack>
  );
}
