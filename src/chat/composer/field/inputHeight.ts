export const COMPOSER_TEXT_INPUT_MIN_HEIGHT = 30;
export const COMPOSER_TEXT_INPUT_COMPACT_MIN_HEIGHT = 24;
export const COMPOSER_TEXT_INPUT_COMPACT_MAX_HEIGHT = 96;
/** The space above and below the text together. */
export const COMPOSER_TEXT_INPUT_PADDING = 4;

const MOST_LINES = 5;

const defaultLineHeight = (compact: boolean) => (compact ? 19 : 20);

export function getComposerTextInputBounds(
  compact: boolean,
  lineHeight = defaultLineHeight(compact),
): { minHeight: number; maxHeight: number } {
  if (compact) {
    return {
      minHeight: COMPOSER_TEXT_INPUT_COMPACT_MIN_HEIGHT,
      maxHeight: COMPOSER_TEXT_INPUT_COMPACT_MAX_HEIGHT,
    };
  }
  return {
    minHeight: Math.max(COMPOSER_TEXT_INPUT_MIN_HEIGHT, lineHeight + COMPOSER_TEXT_INPUT_PADDING),
    maxHeight: lineHeight * MOST_LINES + COMPOSER_TEXT_INPUT_PADDING,
  };
}

/** The lines are counted, because the input reports the height of a new line only after drawing it. */
export function resolveComposerTextInputHeight(input: {
  contentHeight: number;
  value: string;
  compact?: boolean;
  lineHeight?: number;
}): number {
  const { contentHeight, value, compact = false, lineHeight = defaultLineHeight(compact) } = input;
  const { minHeight, maxHeight } = getComposerTextInputBounds(compact, lineHeight);
  if (!value || !Number.isFinite(contentHeight)) return minHeight;
  const counted = value.split('\n').length * lineHeight + COMPOSER_TEXT_INPUT_PADDING;
  return Math.min(maxHeight, Math.max(minHeight, Math.ceil(Math.max(contentHeight, counted))));
}

/**
 * The height to set, or undefined if the input finds its height by itself. An emptied input on iOS would
 * stay high, so its height is set.
 */
export function resolveComposerInputStyleHeight(
  platform: string,
  value: string,
  height: number,
): number | undefined {
  return platform === 'android' || (platform === 'ios' && !value) ? height : undefined;
}
