import { getNativeStatusBarOptions } from '@/ui/theme/statusBar';
import { useTheme } from '@/ui/theme/theme';

/** What the screens of every stack have in common. */
export function useStackOptions() {
  const { colors, isDark } = useTheme();
  return {
    ...getNativeStatusBarOptions(isDark),
    headerShown: false,
    contentStyle: { backgroundColor: colors.bg },
  };
}
