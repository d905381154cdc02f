import { useLayoutEffect } from 'react';
import { declareColorScheme } from '@/platform/pageHead';
import { useTheme } from './theme';

/**
 * Tells the browser which theme the app has, for everything that the browser draws itself, such as scroll
 * bars. Called once, in the outermost frame.
 */
export function useDeclaredTheme(): void {
  const { isDark } = useTheme();
  useLayoutEffect(() => declareColorScheme(isDark ? 'dark' : 'light'), [isDark]);
}
