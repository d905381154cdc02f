import { useLayoutEffect } from 'react';
import { declareColorScheme } from '@/platform/pageHead';
import { useTheme } from './theme';

/**
 * Also applies the app's theme to what the browser draws itself, such as scroll bars. Call this once, in
 * the root component.
 */
export function useDeclaredTheme(): void {
  const { isDark } = useTheme();
  useLayoutEffect(() => declareColorScheme(isDark ? 'dark' : 'light'), [isDark]);
}
