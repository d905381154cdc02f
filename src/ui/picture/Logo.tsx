/*
 * Draws a V and a short bar at its foot in the theme's brand colour. The strokes grow with `size`,
 * because their width is in units of the 24-unit view box.
 */
import Svg, { Path } from 'react-native-svg';
import { useTheme } from '@/ui/theme/theme';

/** The product's logo: a command prompt and its cursor. */
export function Logo({ size }: { size: number }) {
  const { colors } = useTheme();
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24" fill="none">
      <Path
        d="M4 5l6.5 13.5L17 5"
        stroke={colors.brand}
        strokeWidth={3.2}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <Path d="M17 18.5h3.5" stroke={colors.brand} strokeWidth={3.2} strokeLinecap="round" />
    </Svg>
  );
}
