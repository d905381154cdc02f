import { StyleSheet } from 'react-native';
import { type ThemeColors, useTheme } from './theme';

/** Returns a hook for a file's styles in the current theme. The styles are created once for each theme. */
export function themedStyles<Styles extends StyleSheet.NamedStyles<Styles>>(
  make: (colors: ThemeColors, isDark: boolean) => Styles & StyleSheet.NamedStyles<unknown>,
): () => Styles {
  const made = new Map<ThemeColors, Styles>();
  // biome-ignore lint/correctness/noComponentHookFactories: called once, at the top of a file
  return function useStyles() {
    const { colors, isDark } = useTheme();
    const styles = made.get(colors) ?? StyleSheet.create(make(colors, isDark));
    made.set(colors, styles);
    return styles;
  };
}
