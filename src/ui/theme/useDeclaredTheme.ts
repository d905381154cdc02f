import { useLayoutEffect } from 'react';
import { declareColorScheme } from '@/platform/pageHead';
import { useTheme } from './theme';

/**
 * Gives the app's theme to everything that the browser draws itself, such as scroll bars. For the outermost
 * frame.
 */
export function useDeclaredTheme(): void {
  const { isDark } = useTheme();
  useLayoutEffect(() => declareColorScheme(isDark ? 'dark' : 'light'), [isDark]);
}
