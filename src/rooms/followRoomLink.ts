import { router } from 'expo-router';
import { surface } from '@/platform/surface';
import { getOfficialRoomLinkNavigationTarget } from './roomNavigation';

/**
 * Opens a pressed link inside the app if the link leads to a room. Returns false for any other
 * link: the caller opens that.
 */
export function followRoomLink(url: string): boolean {
  // The browser surface has no screen for rooms other than the guest's own.
  if (surface === 'browser') return false;
  const phone = { platform: 'android', desktopControlSurface: false } as const;
  const target = getOfficialRoomLinkNavigationTarget({ url, ...phone });
  if (target) router.navigate(target);
  return target !== null;
}
