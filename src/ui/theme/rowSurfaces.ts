import type { ThemeColors } from './theme';

export const getPinnedSurfaceColor = (colors: ThemeColors, isDark: boolean): string =>
  isDark ? colors.surfaceHover : '#f0f0f0';

export const getPressedSurfaceColor = (colors: ThemeColors, isDark: boolean): string =>
  isDark ? colors.surfaceHover : '#e3e3e3';

interface RowLook {
  colors: ThemeColors;
  isDark: boolean;
  isPinned?: boolean;
  /** Whether the row's conversation is open beside the list. */
  isActive?: boolean;
  isPressed?: boolean;
}

/**
 * The rows of sessions choose their colours themselves: `projects/session-row/MobileHomeSessionItem.tsx` on the phone,
 * `desktop/sidebar/rows/SessionItem.tsx` on the desktop.
 */
export function getSessionItemSurfaceColor({ colors, isDark, ...row }: RowLook): string {
  // The last two digits are the opacity, 15 %.
  if (row.isActive) return `${colors.brand}26`;
  if (row.isPressed) return getPressedSurfaceColor(colors, isDark);
  return row.isPinned ? getPinnedSurfaceColor(colors, isDark) : 'transparent';
}
