import { useLayoutEffect } from 'react';
import { declareColorScheme } from '@/platform/pageHead';
import { useTheme } from './theme';

/**
 * Applies the app's theme to the parts that the browser itself draws, such as scroll bars. Call this once, in
 * the root component.
 */
export function useDeclaredTheme(): void {
  const { isDark } = useTheme();
  useLayoutEffect(() => declareColorScheme(isDark ? 'dark' : 'light'), [isDark]);
}
