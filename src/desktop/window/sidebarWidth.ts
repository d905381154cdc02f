export const DESKTOP_SIDEBAR_MIN_WIDTH = 220;
export const DESKTOP_SIDEBAR_DEFAULT_WIDTH = 280;
export const DESKTOP_SIDEBAR_MAX_WIDTH = 320;
export const DESKTOP_COMPACT_NAVIGATION_BREAKPOINT = 800;
export const DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH = 80;

/** A sidebar whose width the person has chosen leaves at least this width for the content. */
const CONTENT_MIN_WIDTH = 560;

/**
 * The width that the person has chosen (`preferred`), within limits. Without a choice, a wider window gets
 * more.
 */
export function getDesktopSidebarWidth(windowWidth: number, preferred?: number | null): number {
  if (typeof preferred === 'number' && Number.isFinite(preferred)) {
    return Math.min(
      Math.max(preferred, DESKTOP_SIDEBAR_MIN_WIDTH),
      DESKTOP_SIDEBAR_MAX_WIDTH,
      Math.max(DESKTOP_SIDEBAR_MIN_WIDTH, windowWidth - CONTENT_MIN_WIDTH),
    );
  }
  if (windowWidth >= 1600) return DESKTOP_SIDEBAR_MAX_WIDTH;
  if (windowWidth >= 1440) return 300;
  return windowWidth >= 1200 ? DESKTOP_SIDEBAR_DEFAULT_WIDTH : DESKTOP_SIDEBAR_MIN_WIDTH;
}

/** A narrow window shows only a rail. Its button opens the sidebar above the content. */
export const shouldUseCompactDesktopNavigation = (windowWidth: number): boolean =>
  windowWidth < DESKTOP_COMPACT_NAVIGATION_BREAKPOINT;

/** The width of a sidebar that opens above the content. */
export const getCompactDesktopSidebarWidth = (windowWidth: number): number =>
  Math.max(
    0,
    Math.min(DESKTOP_SIDEBAR_MAX_WIDTH, windowWidth - DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH),
  );
