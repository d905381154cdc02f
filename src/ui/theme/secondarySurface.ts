import type { ViewStyle } from 'react-native';
import { metrics } from './metrics';
import type { ThemeColors } from './theme';

/**
 * The ground of what can be pressed beside the main button, with words or an icon in the colour of text.
 * The pale accent would say that a button is disabled or an option chosen.
 */
export const secondarySurface = (colors: ThemeColors) =>
  ({
    borderWidth: 1,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors[metrics.card.ground],
  }) satisfies ViewStyle;
