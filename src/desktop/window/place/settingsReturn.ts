import { isDesktopSettingsPathname } from '@/desktop/window/place/recoveryHref';
import { windowStorage } from '@/platform/windowStorage';

const KEY = 'vantorel.desktop.settingsReturn.v1';
const DEFAULT_PLACE = '/(main)';

let returnPlace: string | null = null;

/** Returns an address of the workspace unchanged, and null for the settings or another site. */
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
  returnPlace = place;
  try {
    windowStorage('session')?.setItem(KEY, place);
  } catch {
    // Without storage, the place is remembered only until the window reloads.
  }
}

export function getDesktopSettingsReturnLocation(): string {
  returnPlace ??= readStored();
  return returnPlace ?? DEFAULT_PLACE;
}

function readStored(): string | null {
  try {
    return normalizeDesktopWorkspaceHref(windowStorage('session')?.getItem(KEY));
  } catch {
    return null;
  }
}

/**
 * The test id of the control that gets the focus when the settings close: the control that had the
 * focus before, or else the button that opens the settings.
 */
export function resolveDesktopSettingsReturnFocusTestId(testID?: string | null): string {
  const name = testID?.trim() ?? '';
  return /^[\w.:~-]{1,256}$/.test(name) ? name : 'sidebar-open-settings';
}

export const readDesktopWindowHref = (): string =>
  location.pathname + location.search + location.hash;
