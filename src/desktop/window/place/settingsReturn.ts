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

/** Remembers where the settings were opened. They may be opened from themselves: nothing changes. */
export function captureDesktopSettingsReturnLocation(href: string): void {
  const place = normalizeDesktopWorkspaceHref(href);
  if (!place) return;
  held = place;
  try {
    windowStorage('session')?.setItem(KEY, place);
  } catch {
    // Without a storage the place is known until the window is loaded anew.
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

/** Gets the focus after the settings: what had it before, if it can be named, or what opened them. */
export function resolveDesktopSettingsReturnFocusTestId(testID?: string | null): string {
  const name = testID?.trim() ?? '';
  return /^[\w.:~-]{1,256}$/.test(name) ? name : 'sidebar-open-settings';
}

export const readDesktopWindowHref = (): string =>
  location.pathname + location.search + location.hash;
