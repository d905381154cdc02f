import { isDesktopSettingsPathname } from '@/desktop/window/place/recoveryHref';
import { windowStorage } from '@/platform/windowStorage';

const KEY = 'vantorel.desktop.settingsReturn.v1';
const DEFAULT_PLACE = '/(main)';

let held: string | null = null;

/** An address in the workspace; null for the settings themselves and for any other site. */
function normalizeDesktopWorkspaceHref(href: string | null | undefined): string | null {
  const place = href?.trim();
  if (!place?.startsWith('/') || place.startsWith('//')) return null;
  const [path = ''] = place.split(/[?#]/);
  return isDesktopSettingsPathname(path) ? null : place;
}

/** Remembers the page where the settings were opened. Addresses of the settings themselves are ignored. */
export function captureDesktopSettingsReturnLocation(href: string): void {
  const place = normalizeDesktopWorkspaceHref(href);
  if (!place) return;
  held = place;
  try {
    windowStorage('session')?.setItem(KEY, place);
  } catch {
    // Without storage the place is known only until the window reloads.
  }
}

export function getDesktopSettingsReturnLocation(): string {
  held ??= readStored();
  return held ?? DEFAULT_PLACE;
}

function readStored(): string | null {
  try {
    return normalizeDesktopWorkspaceHref(windowStorage('session')?.getItem(KEY));
  } catch {
    return null;
  }
}

/**
 * The test id of the control that gets the focus after the settings: the one that had it before, or
 * else the button that opens the settings.
 */
export function resolveDesktopSettingsReturnFocusTestId(testID?: string | null): string {
  const name = testID?.trim() ?? '';
  return /^[\w.:~-]{1,256}$/.test(name) ? name : 'sidebar-open-settings';
}

export const readDesktopWindowHref = (): string =>
  location.pathname + location.search + location.hash;
