import { Redirect, Stack, useLocalSearchParams } from 'expo-router';
import { sanitizeAuthRedirect } from '@/service/authRedirect';
import { useAuthStore } from '@/service/authStore';
import { getNativeStatusBarOptions } from '@/ui/statusBar';
import { useTheme } from '@/ui/theme';

export function AuthLayout({ defaultRedirect }: { defaultRedirect?: string }) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const { redirect } = useLocalSearchParams<{ redirect?: string }>();
  const { colors, isDark } = useTheme();

  if (isAuthenticated) return <Redirect href={sanitizeAuthRedirect(redirect, defaultRedirect)} />;

  return (
    <Stack
      screenOptions={{
        ...getNativeStatusBarOptions(isDark),
        headerShown: false,
        contentStyle: { backgroundColor: colors.bg },
      }}
    />
  );
}
