import { useTheme } from '@/ui/theme/theme';

export function useStackOptions() {
  const { colors, isDark } = useTheme();
  return {
    ...getNativeStatusBarOptions(isDark),
    headerShown: false,
    contentStyle: { backgroundColor: colors.bg },
  };
}

/** `statusBarStyle` is the colour of the bar's text and icons. */
const getNativeStatusBarOptions = (isDark: boolean) =>
  ({
    statusBarStyle: isDark ? 'light' : 'dark',
    statusBarHidden: false,
    statusBarAnimation: 'none',
  }) as const;
