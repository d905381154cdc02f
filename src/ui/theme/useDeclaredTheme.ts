import { useLayoutEffect } from 'react';
import { declareColorScheme } from '@/platform/pageHead';
import { useTheme } from './theme';

/** For the outermost frame: what the browser draws by itself has the app's theme, too. */
export function useDeclaredTheme(): void {
  const { isDark } = useTheme();
  useLayoutEffect(() => declareColorScheme(isDark ? 'dark' : 'light'), [isDark]);
}
