import {
  DESKTOP_SIDEBAR_DEFAULT_WIDTH,
  DESKTOP_SIDEBAR_MAX_WIDTH,
} from '@/desktop/window/sidebarWidth';
import type { DesktopSplitPanel } from '@/desktop/window/windowState/windowState';

/** The narrowest workspace that shows the room and an agent side by side. */
export const DESKTOP_ROOM_SPLIT_BREAKPOINT = 720;
/** The smallest width of each pane if the room and an agent are side by side. */
const PANE_MIN_WIDTH = 360;

export const getDesktopRoomWorkspaceMode = (width: number, hasAgents: boolean) =>
  hasAgents && width >= DESKTOP_ROOM_SPLIT_BREAKPOINT ? 'split' : 'single';

interface DesktopSplitWidth {
  width: number;
  minimum: number;
  maximum: number;
}

/**
 * The width of the left pane. `wanted` is the width that the person has chosen, or null. If the window is too
 * narrow for it, the pane gets less, but the choice stays stored for a wider window.
 */
export function getDesktopSplitWidth(
  panel: DesktopSplitPanel,
  available: number,
  wanted: number | null | undefined,
): DesktopSplitWidth {
  const spare = available - PANE_MIN_WIDTH;
  const isAgentColumn = panel === 'agentNavigationWidth';
  const minimum = isAgentColumn ? DESKTOP_SIDEBAR_DEFAULT_WIDTH : PANE_MIN_WIDTH;
  const maximum = isAgentColumn ? DESKTOP_SIDEBAR_MAX_WIDTH : Math.max(minimum, spare);
  const width = wanted ?? (isAgentColumn ? minimum : available / 2);
  return {
    width: Math.max(minimum, Math.min(width, maximum, Math.max(minimum, spare))),
    minimum,
    maximum,
  };
}
