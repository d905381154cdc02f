import { router } from 'expo-router';
import { surface } from '@/platform/surface';
import { getOfficialRoomLinkNavigationTarget } from './roomNavigation';

/**
 * Opens a link to a room inside the app. Returns false for any other link, which the caller then
 * opens.
 */
export function followRoomLink(url: string): boolean {
  // The browser surface has no screen for rooms other than the guest's own.
  if (surface === 'browser') return false;
  // Phone and desktop both open the phone's screen of the room.
  const phone = { platform: 'android', desktopControlSurface: false } as const;
  const target = getOfficialRoomLinkNavigationTarget({ url, ...phone });
  if (target) router.navigate(target);
  return target !== null;
}
