import { fixedColors } from './fixedColors';
import type { ThemeColors } from './theme';

/** What a colour says. "onColor" stands on the brand colour, an alarm or a picture. */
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

/** Marks can wear the bright status colours, in which words would be hard to read. */
export const markColor = (colors: ThemeColors, tone: Tone): string =>
  tone === 'error' || tone === 'success' || tone === 'warning'
    ? colors[tone]
    : textColor(colors, tone);

/** A faint ground in the colour of a mark, given as "#rrggbb". */
export const tint = (color: string): string => `${color}22`;
