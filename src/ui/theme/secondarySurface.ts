import type { ViewStyle } from 'react-native';
import { metrics } from './metrics';
import type { ThemeColors } from './theme';

/**
 * The border and background of a button beside the main button. A background in the pale brand colour would
 * make it look like a disabled button or a chosen option.
 */
export const secondarySurface = (colors: ThemeColors) =>
  ({
    borderWidth: 1,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors[metrics.card.ground],
  }) satisfies ViewStyle;
