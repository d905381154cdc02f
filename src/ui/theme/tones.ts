import { fixedColors } from './fixedColors';
import type { ThemeColors } from './theme';

/**
 * The meaning of a colour. "onColor" is for text on the brand colour, on the red background of an error or on
 * a picture.
 */
export type Tone =
  | 'primary'
  | 'secondary'
  | 'tertiary'
  | 'muted'
  | 'brand'
  | 'error'
  | 'success'
  | 'warning'
  | 'onColor';

const tokens = {
  primary: 'text',
  secondary: 'textSecondary',
  tertiary: 'textTertiary',
  muted: 'textMuted',
  brand: 'brand',
  error: 'errorText',
  success: 'successText',
  warning: 'warningText',
} as const;

export const textColor = (colors: ThemeColors, tone: Tone): string =>
  tone === 'onColor' ? fixedColors.onColor : colors[tokens[tone]];

/** The colour of an icon or a dot. Its status colours are too bright for text, so `textColor` has others. */
export const markColor = (colors: ThemeColors, tone: Tone): string =>
  tone === 'error' || tone === 'success' || tone === 'warning'
    ? colors[tone]
    : textColor(colors, tone);

/** A faint background in the given colour, which has the form "#rrggbb". */
export const tint = (color: string): string => `${color}22`;
